import { expect, test } from 'vitest';
import {
	clearTimelineCache,
	mergeTimelinePages,
	shouldFetchMoreTimelinePages,
	TIMELINE_CACHE_PREFIX
} from './timeline-cache.ts';

test.each([
	[{ fetched: 0, cachedCount: 0 }, true],
	[{ fetched: 1, cachedCount: 0 }, false],
	[{ fetched: 20, cachedCount: 45 }, true],
	[{ fetched: 20, cachedCount: 45, hasMore: false }, false],
	[{ fetched: 20, cachedCount: 45, lastPageWasEmpty: true }, false],
	[{ fetched: 100, cachedCount: 200, pagesFetched: 5 }, false]
])('after %o more is fetched: %s', (so, more) =>
	expect(
		shouldFetchMoreTimelinePages({ hasMore: true, lastPageWasEmpty: false, pagesFetched: 1, ...so })
	).toBe(more)
);

test('pages join into one list with the state of the last', () => {
	const page = { meetings: [1, 2], next_cursor: 'a', has_more: true, unread_count: 4 };
	const last = { meetings: [3], next_cursor: null, has_more: false };
	expect(mergeTimelinePages([page, { ...last, unread_count: 0 }], 9)).toEqual({
		meetings: [1, 2, 3],
		cursor: null,
		hasMore: false,
		unreadCount: 0
	});
	expect(mergeTimelinePages([last], 9)?.unreadCount).toBe(9);
	expect(mergeTimelinePages([], 9)).toBeNull();
});

test('clearing leaves what others keep', () => {
	for (const key of [TIMELINE_CACHE_PREFIX, `${TIMELINE_CACHE_PREFIX}?team=1`, 'other'])
		sessionStorage.setItem(key, 'x');
	clearTimelineCache();
	expect(Object.keys(sessionStorage)).toEqual(['other']);
});
