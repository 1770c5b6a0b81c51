type Options = {
	signal: AbortSignal;
	/** Before the page goes, and once more when it does */
	onLeaving: () => void;
	onLeft: () => void;
	onResume: () => void;
};

let guard: AbortSignal | undefined;

/** When the frozen page last came back during a call, or null */
export let lastResumeAt: number | null = null;

export const isFreezeGuardInstalled = () => !!guard && !guard.aborted;

/** Lets a call outlive what happens to its page: a reload, a frozen tab. */
export function installFreezeGuard({ signal, onLeaving, onLeft, onResume }: Options) {
	guard = signal;
	lastResumeAt = null;
	const listen = (name: string, run: (event: Event) => void) =>
		window.addEventListener(name, run, { capture: true, signal });
	// The media room's client would end the call of a tab that is only being paused
	listen('freeze', (event) => event.stopImmediatePropagation());
	listen('resume', () => {
		lastResumeAt = Date.now();
		onResume();
	});
	listen('beforeunload', onLeaving);
	listen('pagehide', onLeaving);
	listen('pagehide', onLeft);
}
