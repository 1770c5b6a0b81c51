import { TIMELINE_CACHE_PREFIX } from '#lib/meetings/timeline-cache.ts';
import type { TimelineMeeting } from './requests.ts';

/** One view of the timeline as this tab showed it last. */
export type TimelineCacheEntry = {
	/** Whose it is; it counts for nobody else */
	userId: string;
	meetings: TimelineMeeting[];
	cursor: string | null;
	hasMore: boolean;
	unreadCount: number;
	scrollTop: number;
};

export function readTimelineEntry(address: string, userId: string): TimelineCacheEntry | null {
	try {
		const text = sessionStorage.getItem(TIMELINE_CACHE_PREFIX + address);
		const entry = JSON.parse(text ?? 'null') as TimelineCacheEntry | null;
		return entry?.userId === userId && Array.isArray(entry.meetings) ? entry : null;
	} catch (error) {
		console.error('Error reading timeline cache:', error);
		return null;
	}
}

export function writeTimelineEntry(address: string, entry: TimelineCacheEntry): void {
	try {
		sessionStorage.setItem(TIMELINE_CACHE_PREFIX + address, JSON.stringify(entry));
	} catch (error) {
		console.error('Error writing timeline cache:', error);
	}
}
