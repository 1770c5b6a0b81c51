/** Each view of the timeline is kept under this and the query of its address. */
export const TIMELINE_CACHE_PREFIX = 'ql-timeline-cache:';

const MOST_PAGES = 5;

export type TimelinePage<Item> = {
	meetings: Item[];
	next_cursor: string | null;
	has_more: boolean;
	unread_count?: number | null;
};

/** Makes the next visit to the timeline load it anew. */
export function clearTimelineCache(): void {
	if (typeof sessionStorage === 'undefined') return;
	try {
		for (const key of Object.keys(sessionStorage))
			if (key.startsWith(TIMELINE_CACHE_PREFIX)) sessionStorage.removeItem(key);
	} catch (error) {
		console.error('Error clearing timeline cache:', error);
	}
}

type Fetched = {
	/** Meetings so far, and how many the kept view shows */
	fetched: number;
	cachedCount: number;
	pagesFetched: number;
	hasMore: boolean;
	lastPageWasEmpty: boolean;
};

/** Whether a kept view needs another page until all of it is fresh. */
export const shouldFetchMoreTimelinePages = (so: Fetched): boolean =>
	so.hasMore &&
	!so.lastPageWasEmpty &&
	so.pagesFetched < MOST_PAGES &&
	so.fetched < Math.max(so.cachedCount, 1);

export function mergeTimelinePages<Item>(pages: TimelinePage<Item>[], unreadBefore: number) {
	const last = pages.at(-1);
	return last
		? {
				meetings: pages.flatMap(({ meetings }) => meetings),
				cursor: last.next_cursor,
				hasMore: last.has_more,
				unreadCount: last.unread_count ?? unreadBefore
			}
		: null;
}
