import { preloadCode } from '$app/navigation';

const QUIET_MS = 3000;

/**
 * Fetches the scripts of the pages that the service worker keeps for a start without a network,
 * once the page at hand has had its own. The browser's cache holds them from then on.
 */
export function prepareOfflinePages(): (() => void) | undefined {
	if (!navigator.serviceWorker?.controller) return;
	const timer = setTimeout(() => {
		for (const page of [
			'/(tasks)',
			'/(capture)/checkin',
			'/(meetings)/meetings',
			'/(meetings)/meetings/timeline',
			'/(tasks)/tasks'
		] as const)
			preloadCode(page).catch(() => {});
	}, QUIET_MS);
	return () => clearTimeout(timer);
}
