import { ConnectionError, messageOf } from '../api/refusal.ts';
import { isReloadHeld, renewPage } from '../busy.ts';
import { reportCrash } from '../crash-reports.ts';
import { safePageUrl } from '../safe-page-url.ts';
import { session } from '../storage.ts';

declare global {
	// eslint-disable-next-line @typescript-eslint/no-namespace -- the framework reads it there
	namespace App {
		interface Error {
			/** The page can't be shown yet, but will be by itself: with the network, or when work is done */
			awaits?: 'network' | 'work';
		}
	}
}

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

/**
 * When a module is missing and this file has changed, the framework replaces the page by itself, in
 * the middle of a call too. It never hears of the change, so that the failure comes to the handler below.
 */
export function hideNewVersion(plainFetch: typeof fetch): typeof fetch {
	return (input, options) =>
		typeof input === 'string' && input.endsWith('/_app/version.json')
			? Promise.resolve(new Response(null, { status: 404 }))
			: plainFetch(input, options);
}

/** What a page's failure says to the user: nothing, when it speaks to developers. */
const wordsOf = (error: unknown, message: string) =>
	!(error instanceof Error) ? message : /svelte\.dev/.test(message) ? '' : messageOf(error, '');

/**
 * Recovers from a stale module by one reload, which leads to the page that was asked for. Every other
 * failure goes to the error page.
 */
export async function handleStaleChunkError(
	error: unknown,
	status: number,
	wanted = location.href
): Promise<Partial<App.Error>> {
	const message = String((error as { message?: unknown } | null)?.message ?? error);
	if (error instanceof ConnectionError) return { message, awaits: 'network' };
	if (!isStaleModule(message)) return { message: wordsOf(error, message) };
	// A reload would put the browser's own error page in the place of the app
	if (!navigator.onLine) return { message, awaits: 'network' };
	const pause = Date.now() - Number(session.get(RELOAD_KEY) ?? 0);
	if (pause >= 0 && pause <= RELOAD_PAUSE_MS) return { message, awaits: 'network' };

	const now = String(Date.now());
	session.set(RELOAD_KEY, now);
	// Without this memory a module that stays missing would reload the page for ever
	if (session.get(RELOAD_KEY) !== now) return { message, awaits: 'network' };
	const url = safePageUrl(location.href);
	await reportCrash(error, { stale_chunk: 'true' }, { url, status, message });
	const held = isReloadHeld();
	renewPage(wanted);
	if (held) return { message, awaits: 'work' };
	// What is on the screen stays there until the new page comes
	return new Promise(() => {});
}
