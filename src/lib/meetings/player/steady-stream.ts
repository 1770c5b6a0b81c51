import type { StreamRequests } from './stream-requests.ts';
import { playStream, type StreamFailure } from './stream.ts';

const MOST_RECOVERIES = 3;
const PAUSE_MS = 30_000;

/**
 * Keeps a stream alive through errors, until the function that comes back is called. `onoutage` hears
 * when that doesn't help for now; the stream then begins anew after a while, unless it is stopped.
 */
export function playSteadily(
	element: HTMLMediaElement,
	playlist: string,
	requests: StreamRequests,
	onoutage: () => void,
	play = playStream
): () => void {
	let recoveries = 0;
	let pause: ReturnType<typeof setTimeout>;
	let stop = start();

	function start() {
		return play(element, playlist, {
			requests,
			onprogress: () => (recoveries = 0),
			onfailure
		});
	}

	function onfailure({ type, details, recover }: StreamFailure) {
		if (recover && recoveries < MOST_RECOVERIES) {
			recoveries++;
			const kind = type.replace('Error', '');
			console.warn(
				`[HLS] Fatal ${kind} error, recovery attempt ${recoveries}/${MOST_RECOVERIES}...`
			);
			return recover();
		}
		stop();
		if (recoveries < MOST_RECOVERIES && type !== 'networkError')
			console.error('[HLS] Fatal error, cannot recover:', type, details);
		else {
			console.error(
				'[HLS] Max recovery attempts reached, scheduling reinit in 30s:',
				type,
				details
			);
			pause = setTimeout(restart, PAUSE_MS);
		}
		recoveries = 0;
		onoutage();
	}

	function restart() {
		console.log('[HLS] Reinitializing after extended outage');
		stop = start();
	}

	return () => {
		clearTimeout(pause);
		stop();
	};
}
