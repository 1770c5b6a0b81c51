const LOCK = 'ql-call';

let release: (() => void) | undefined;
let claimed: Promise<boolean>;
/** When this tab's last claim is over, which is a moment after its release */
let freed: Promise<unknown> = Promise.resolve();

/**
 * Keeps this browser's other tabs from calls, until the release or until the tab is gone; false when
 * another one has a call.
 */
export function claimCall(): Promise<boolean> {
	if (release) return claimed;
	const held = Promise.withResolvers<void>();
	release = held.resolve;
	const { promise, resolve: answer } = Promise.withResolvers<boolean>();
	const hold = (lock: Lock | null) => {
		if (!lock && release === held.resolve) release = undefined;
		answer(!!lock);
		return lock && held.promise;
	};
	freed = freed
		.then(() => navigator.locks.request(LOCK, { ifAvailable: true }, hold))
		// Only secure pages have locks; without them each tab is on its own
		.catch(() => answer(true));
	return (claimed = promise);
}

export function releaseCall() {
	release?.();
	release = undefined;
}

/** For a tab that has no call itself. */
export async function isCallInOtherTab(): Promise<boolean> {
	await freed;
	const locks = await navigator.locks?.query().catch(() => undefined);
	return !!locks?.held?.some(({ name }) => name === LOCK);
}
