import { UNREACHABLE } from '../api/refusal.ts';
import { reportCrash } from '../crash-reports.ts';
import { safePageUrl } from '../safe-page-url.ts';
import { session } from '../storage.ts';
import { isReloadHeld, RELOAD_FREE_EVENT } from '../busy.ts';

const RELOAD_KEY = 'ql-chunk-reload';
const RELOAD_PAUSE_MS = 10_000;

/** After a release the modules of the old build are gone; browsers word that differently. */
export function isStaleModule(message: string): boolean {
	return (
		message.includes('dynamically imported module') ||
		message.includes('Failed to resolve module specifier') ||
		message.includes('Importing a module script failed') ||
		message.includes('Unable to preload CSS') ||
		(message.includes('Failed to fetch') && message.includes('.js'))
	);
}

const isBusy = () =>
	(window as { __qlCallActive?: boolean }).__qlCallActive === true || isReloadHeld();

/** Reloads now, or once no call, recording or upload would be cut off. */
export function reloadOrDefer() {
	if (!isBusy()) return location.reload();
	const events = ['ql-call-ended', RELOAD_FREE_EVENT];
	const retry = () => {
		if (isBusy()) return;
		for (const name of events) window.removeEventListener(name, retry);
		location.reload();
	};
	for (const name of events) window.addEventListener(name, retry);
}

/** Recovers from a stale module by one reload; every other failure goes to the error page. */
export async function handleStaleChunkError(
	error: unknown,
	status: number
): Promise<{ message: string } | undefined> {
	const message = String((error as { message?: unknown } | null)?.message ?? error);
	if (!isStaleModule(message)) return { message };
	// A reload would put the browser's own error page in the place of the app
	if (!navigator.onLine) return { message: UNREACHABLE };
	const pause = Date.now() - Number(session.get(RELOAD_KEY) ?? 0);
	if (pause >= 0 && pause <= RELOAD_PAUSE_MS) return { message };

	const now = String(Date.now());
	session.set(RELOAD_KEY, now);
	// Without this memory a module that stays missing would reload the page for ever
	if (session.get(RELOAD_KEY) !== now) return { message };
	const url = safePageUrl(location.href);
	await reportCrash(error, { stale_chunk: 'true' }, { url, status, message });
	reloadOrDefer();
}
