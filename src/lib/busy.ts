declare global {
	interface Window {
		/** Set while a call is up, ringing included */
		__qlCallActive?: boolean;
		/** When that call became active, in ms since the epoch */
		__qlCallActiveSince?: number;
		/** The page bootstrap, which is no module, asks here for a new version of the page. */
		__qlRenewPage?: () => void;
		/** The page is on its way out, though its code runs on until the next one answers. */
		__qlPageGoes?: boolean;
	}
}

/** A flag that old was forgotten by its call. */
const MAX_CALL_HOLD_MS = 6 * 60 * 60 * 1000;
/** Lost for good with the page, so the browser asks before anybody leaves it. */
const irreplaceable = ['recording', 'upload', 'chosen files'];

const holds = new Map<symbol, string>();
let renewalPending = false;

const ask = (event: BeforeUnloadEvent) => event.preventDefault();

function noteHolds() {
	const asks = [...holds.values()].some((reason) => irreplaceable.includes(reason));
	// Only while needed: browsers keep no page in memory that listens for this
	if (asks) window.addEventListener('beforeunload', ask);
	else window.removeEventListener('beforeunload', ask);
}

/**
 * Holds back automatic reloads until the returned function is called: once the work is safe, since
 * the page may go right after. For a "recording", an "upload" or "chosen files", which wait to be
 * sent and which no form brings back, the browser also asks before the user leaves.
 */
export function holdReload(
	reason: 'recording' | 'upload' | 'chosen files' | (string & {})
): () => void {
	const hold = Symbol(reason);
	holds.set(hold, reason);
	noteHolds();
	return () => {
		if (!holds.delete(hold)) return;
		noteHolds();
		// An effect that runs again lets go for a moment only
		queueMicrotask(renewIfPending);
	};
}

export function isCallUp(): boolean {
	const since = Number(window.__qlCallActiveSince);
	return !!window.__qlCallActive && !(since > 0 && Date.now() - since >= MAX_CALL_HOLD_MS);
}

/** Whether a reload now would destroy something. */
export const isReloadHeld = (): boolean => holds.size > 0 || isCallUp();

/** Whether the page is being replaced: what works only once must be left to the next one. */
export const isPageGoing = (): boolean => !!window.__qlPageGoes;

/**
 * Loads the newest version of the app, once for each page: now, and at `address` when somebody was on
 * the way there, or else in place as soon as nothing would be destroyed.
 */
export function renewPage(address = location.href) {
	if (isPageGoing()) return;
	renewalPending = isReloadHeld();
	if (renewalPending) return;
	window.__qlPageGoes = true;
	console.log('New app version detected, reloading');
	if (address === location.href) location.reload();
	else location.assign(address);
}

function renewIfPending() {
	if (renewalPending) renewPage();
}

window.__qlRenewPage = () => renewPage();
window.addEventListener('ql-call-ended', renewIfPending);
window.addEventListener('pageshow', ({ persisted }) => {
	// "Back" brings up the version that was left behind
	if (persisted && isPageGoing()) location.reload();
});
