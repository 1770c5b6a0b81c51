import type { FeedbackReport } from '#lib/feedback/feedback.ts';
import { inAppTarget } from '#lib/in-app-target.ts';

/** Anybody can file any address, and an admin clicks on it: only a page of this app is a link. */
export function pageLink({
	page_url,
	page_path
}: Pick<FeedbackReport, 'page_url' | 'page_path'>): string | null {
	const url = URL.parse(page_url);
	// An address in the browser's memory has this origin too
	const isOurs = url?.origin === location.origin && url.protocol === location.protocol;
	return isOurs ? url.href : inAppTarget(page_path);
}
