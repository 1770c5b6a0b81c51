import { setScreenAwake } from './screen-awake.ts';

/** Keeps the screen on until the signal ends it; browsers drop their lock with each hidden page. */
export function keepAwake(reason: string, signal: AbortSignal) {
	let lock: WakeLockSentinel | undefined;

	async function request() {
		if (!navigator.wakeLock || (lock && !lock.released)) return;
		try {
			lock = await navigator.wakeLock.request('screen');
			if (signal.aborted) await lock.release();
		} catch (error) {
			console.log(`[${reason}] screen wake lock unavailable`, error);
		}
	}

	void request();
	void setScreenAwake(true, reason);
	document.addEventListener(
		'visibilitychange',
		() => document.visibilityState === 'visible' && void request(),
		{ signal }
	);
	signal.addEventListener('abort', () => {
		void lock?.release().catch(() => {});
		void setScreenAwake(false, reason);
	});
}
