const LOCK = 'ql-call';

/** Tells this browser's other tabs that a call is up here, until the answer is called or the tab is gone. */
export function claimCall(): () => void {
	const { promise, resolve } = Promise.withResolvers<void>();
	// Only secure pages have it; without it other tabs ring too
	navigator.locks?.request(LOCK, { mode: 'shared' }, () => promise).catch(() => {});
	return resolve;
}

/** For a tab that has no call itself. */
export async function isCallInOtherTab(): Promise<boolean> {
	const locks = await navigator.locks?.query().catch(() => undefined);
	return !!locks?.held?.some(({ name }) => name === LOCK);
}
