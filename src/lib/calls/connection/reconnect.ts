export type RejoinResult = 'joined' | 'ended' | 'failed' | 'unavailable';

type Options = {
	attempt: () => Promise<RejoinResult>;
	/** Whether the call is still up and still this one */
	stillWanted: () => boolean;
	giveUp: () => Promise<unknown>;
	onEnded: () => void;
	windowMs?: number;
	firstDelayMs?: number;
	longestDelayMs?: number;
	now?: () => number;
	sleep?: (ms: number) => Promise<unknown>;
};

/** Tries to get back into a call, less and less often, until the window has passed. */
export async function runReconnectLoop({
	attempt,
	stillWanted,
	giveUp,
	onEnded,
	windowMs = 30_000,
	firstDelayMs = 2000,
	longestDelayMs = 8000,
	now = Date.now,
	sleep = (ms) => new Promise((resolve) => setTimeout(resolve, ms))
}: Options): Promise<'joined' | 'ended' | 'gave_up' | 'abandoned'> {
	const start = now();
	let delay = firstDelayMs;
	while (stillWanted()) {
		const result = await attempt();
		if (!stillWanted()) break;
		if (result === 'joined') return 'joined';
		if (result === 'ended') {
			onEnded();
			return 'ended';
		}
		if (result === 'unavailable' || now() - start + delay >= windowMs) {
			await giveUp();
			return 'gave_up';
		}
		await sleep(delay);
		delay = Math.min(2 * delay, longestDelayMs);
	}
	return 'abandoned';
}
