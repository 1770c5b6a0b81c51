import type Hls from 'hls.js';
import type {
	LoaderCallbacks,
	LoaderConfiguration,
	LoaderContext,
	PlaylistLoaderConstructor
} from 'hls.js';
import { isNativeShell } from '../../platform.ts';
import { unwrapBridgeUrl } from './addresses.ts';
import type { StreamRequests } from './stream-requests.ts';

type Callbacks = LoaderCallbacks<LoaderContext>;

export type StreamFailure = {
	type: string;
	/** Never an address, which may hold a token */
	details: string;
	/** Absent when the player can't go on */
	recover?: () => void;
};

type Options = {
	requests: StreamRequests;
	/** The player has given up by itself */
	onfailure: (failure: StreamFailure) => void;
	/** A piece has arrived */
	onprogress?: () => void;
};

const retries = (maxNumRetry: number, maxLoadTimeMs: number) => {
	const retry = { maxNumRetry, retryDelayMs: 1000, maxRetryDelayMs: 16_000 };
	return {
		default: {
			maxTimeToFirstByteMs: 10_000,
			maxLoadTimeMs,
			timeoutRetry: retry,
			errorRetry: retry
		}
	};
};

function bridgeLoader({ DefaultConfig }: typeof Hls) {
	return class extends DefaultConfig.loader {
		load(context: LoaderContext, config: LoaderConfiguration, callbacks: Callbacks) {
			super.load(context, config, {
				...callbacks,
				onSuccess: (response, ...rest) => {
					const url = unwrapBridgeUrl(response.url, context.url);
					callbacks.onSuccess({ ...response, url }, ...rest);
				}
			});
		}
	} as PlaylistLoaderConstructor;
}

function createPlayer(Player: typeof Hls, playlist: string, options: Options): Hls {
	const { requests, onfailure, onprogress } = options;
	const player = new Player({
		lowLatencyMode: false,
		maxBufferLength: 30,
		maxMaxBufferLength: 120,
		manifestLoadPolicy: retries(4, 20_000),
		playlistLoadPolicy: retries(4, 20_000),
		fragLoadPolicy: retries(6, 120_000),
		xhrSetup: requests(playlist),
		...(isNativeShell() && { pLoader: bridgeLoader(Player) })
	});
	player.on(Player.Events.FRAG_BUFFERED, () => onprogress?.());
	player.on(Player.Events.ERROR, (_event, { fatal, type, details }) => {
		if (!fatal) return;
		const cures: Partial<Record<typeof type, () => void>> = {
			// Without its playlist the player has nothing to go on with
			[Player.ErrorTypes.NETWORK_ERROR]: () =>
				player.levels.length ? player.startLoad() : player.loadSource(playlist),
			[Player.ErrorTypes.MEDIA_ERROR]: () => player.recoverMediaError()
		};
		onfailure({ type, details, recover: cures[type] });
	});
	return player;
}

/**
 * Feeds a media element with a stream until the function that comes back is called. The runtime's own
 * player only steps in where ours can't run: it asks for the pieces without their token.
 */
export function playStream(
	element: HTMLMediaElement,
	playlist: string,
	options: Options
): () => void {
	let player: Hls | undefined;
	let stopped = false;
	import('hls.js').then(
		({ default: Player }) => {
			if (stopped) return;
			if (!Player.isSupported()) {
				element.src = playlist;
				return;
			}
			player = createPlayer(Player, playlist, options);
			player.loadSource(playlist);
			player.attachMedia(element);
		},
		() => stopped || options.onfailure({ type: 'networkError', details: 'playerLoadError' })
	);
	return () => {
		stopped = true;
		player?.destroy();
	};
}
