import type { LocalAudioTrack } from 'livekit-client';

const SETTLE_MS = 1500;
const AFTER_RETURN_MS = 3000;

type Options = {
	signal: AbortSignal;
	/** Whether the call is connected right now, so that a silent microphone means something */
	isUp: () => boolean;
	onMuted: (muted: boolean) => void;
	onStopped: (reason: string) => void;
	onRestarted: () => void;
};

/** Notices when the device or the system takes the microphone away in the middle of a call. */
export class MicrophoneWatch {
	#options: Options;
	#track: LocalAudioTrack | undefined;
	#watched = new WeakSet<LocalAudioTrack>();
	/** Phones pause the microphone of a hidden page: what it means shows on the return */
	#deferred: string | undefined;

	constructor(options: Options) {
		this.#options = options;
		document.addEventListener(
			'visibilitychange',
			() => {
				if (document.visibilityState !== 'visible') return;
				this.#after(AFTER_RETURN_MS, () => this.#deferred && this.#check(this.#deferred));
			},
			{ signal: options.signal }
		);
	}

	follow(track: LocalAudioTrack | undefined) {
		if (!track) return;
		this.#track = track;
		if (this.#watched.has(track)) return;
		this.#watched.add(track);
		const { signal, onMuted, onRestarted } = this.#options;
		const live = (run: () => void) => () => !signal.aborted && run();
		track.on(
			'ended',
			live(() => this.suspect('track ended'))
		);
		track.on(
			'muted',
			live(() => onMuted(true))
		);
		track.on(
			'unmuted',
			live(() => onMuted(false))
		);
		track.on(
			'restarted',
			live(() => {
				this.#deferred = undefined;
				onRestarted();
			})
		);
	}

	/** Something happened to the microphone; whether it still works shows in a moment. */
	suspect(reason: string) {
		if (this.#options.isUp()) this.#after(SETTLE_MS, () => this.#check(reason));
	}

	#after(ms: number, run: () => void) {
		const { signal } = this.#options;
		setTimeout(() => signal.aborted || run(), ms);
	}

	#check(reason: string) {
		if (!this.#options.isUp() || this.#track?.mediaStreamTrack.readyState === 'live') return;
		if (document.visibilityState === 'hidden') {
			this.#deferred = reason;
			return;
		}
		this.#deferred = undefined;
		console.warn(`[call] local microphone ended (${reason})`);
		this.#options.onStopped(reason);
	}
}
