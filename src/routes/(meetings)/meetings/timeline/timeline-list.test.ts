/*
 * Drives a TimelineList with requests that stay open until the test answers or fails them, so that
 * it can look at the list between any two steps. `asked` gathers the requests in order, `entries`
 * stands for what the tab keeps, and fake timers run the pause after scrolling. All three begin
 * anew before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listedMeetings } from '#lib/meetings/library/listed-meetings.ts';
import type { TimelinePage } from '#lib/meetings/timeline-cache.ts';
import type { TimelineCacheEntry } from './cache-entry.ts';
import { noFilters, type TimelineFilters, type TimelineQuestion } from './filters.ts';
import type { TimelineMeeting } from './requests.ts';
import { TimelineList } from './timeline-list.svelte.ts';

type Page = TimelinePage<TimelineMeeting>;
/**
 * One request under way. Await `answer` or `fail`, so that the list has dealt with it before the
 * next check.
 */
type Asked = {
	question: TimelineQuestion;
	cursor?: string | null;
	answer: (page: Page) => Promise<void>;
	fail: () => Promise<void>;
};

/**
 * Goes through listedMeetings, as the meetings of a real answer do.
 */
const meeting = (id: number, change = {}): TimelineMeeting =>
	listedMeetings([{ id, ...change }])[0]!;
/**
 * A next cursor alone decides whether there is more.
 */
const pageOf = (ids: number[], next: string | null = null, unread_count = 0): Page => ({
	meetings: ids.map((id) => meeting(id)),
	next_cursor: next,
	has_more: !!next,
	unread_count
});
const entryOf = (ids: number[], change = {}): TimelineCacheEntry => ({
	userId: 'anna',
	...{ meetings: ids.map((id) => meeting(id)), cursor: 'kept', hasMore: true, unreadCount: 0 },
	scrollTop: 300,
	...change
});

let asked: Asked[];
let entries: Map<string, TimelineCacheEntry>;
let markMeetingRead: (id: number) => Promise<unknown>;

/**
 * Its argument, the call to resolve or reject, is evaluated first; advancing by 0 ms then lets the
 * waiting promise callbacks run.
 */
const settle = async (_: void) => void (await vi.advanceTimersByTimeAsync(0));

function listAt(address = '', filters: Partial<TimelineFilters> = {}) {
	const view = { address, filters: { ...noFilters, ...filters } };
	return new TimelineList('anna', view, {
		now: () => new Date(2026, 2, 5),
		entries: {
			read: (address) => entries.get(address) ?? null,
			write: (address, entry) => void entries.set(address, entry)
		},
		requests: {
			// Looks the function up at each call, so that a test can replace it after the list was
			// made.
			markMeetingRead: (id) => markMeetingRead(id),
			// The abort signal is not taken, so an answer still arrives after its request was
			// given up, and the list itself has to ignore it.
			fetchTimelinePage: (question, cursor) =>
				new Promise((resolve, reject) =>
					asked.push({
						question,
						cursor,
						answer: (page) => settle(resolve(page)),
						fail: () => settle(reject(new Error('500')))
					})
				)
		}
	});
}

const ids = ({ meetings }: { meetings: TimelineMeeting[] }) => meetings.map(({ id }) => id);

beforeEach(() => {
	vi.useFakeTimers();
	asked = [];
	entries = new Map();
	markMeetingRead = async () => ({});
});
afterEach(() => void vi.useRealTimers());

test('pages join into one list that holds each meeting once, until none is left', async () => {
	const list = listAt();
	void list.open();
	// Asks for nothing, as the first page is still on its way.
	void list.loadTimeline();
	expect(asked).toHaveLength(1);
	await asked[0]!.answer(pageOf([1, 2], 'a', 4));
	void list.loadTimeline();
	// Meeting 2 comes a second time and must not show twice. Without a count in the answer, the 4
	// from before stays.
	await asked[1]!.answer({ ...pageOf([2, 3], 'b'), unread_count: undefined });
	expect(asked[1]!.cursor).toBe('a');
	expect(ids(list)).toEqual([1, 2, 3]);
	expect(list.unreadCount).toBe(4);
	void list.loadTimeline();
	// A backend that goes round in circles
	await asked[2]!.answer(pageOf([3], 'b'));
	void list.loadTimeline();
	expect(list.hasMore).toBe(false);
	expect(asked).toHaveLength(3);
});

test('a failed page leaves the list, a failed first page empties it', async () => {
	const list = listAt();
	void list.open();
	await asked[0]!.answer(pageOf([1], 'a'));
	void list.loadTimeline();
	await asked[1]!.fail();
	expect(list.error).toMatch(/^Could not load your meeting timeline/);
	expect(ids(list)).toEqual([1]);
	void list.loadTimeline();
	expect(list.error).toBe('');
	await asked[2]!.answer(pageOf([2], 'b'));
	void list.loadTimeline(true);
	await asked[3]!.fail();
	expect(ids(list)).toEqual([]);
	list.save();
	// The failed first page left the list not current, so save() wrote nothing and the entry still
	// has what the second page made of it.
	expect(ids(entries.get('')!)).toEqual([1, 2]);
});

// Each row has the number of kept meetings, the sizes of the pages answered and what is left. For
// 35 kept, 20 are too few and 40 enough, so two pages are asked for. Even an empty list is checked
// with one page, and for 130 the check ends after five, which cuts the list to 100.
test.each([
	['35 meetings', 35, [20, 20], 40],
	['none', 0, [20], 20],
	['130 meetings', 130, [20, 20, 20, 20, 20], 100]
])('a kept list of %s shows at once and is checked page by page', async (_, count, pages, left) => {
	entries.set('?team=3', entryOf(Array.from({ length: count }, (_, i) => i)));
	const list = listAt('?team=3', { teamId: '3' });
	void list.open();
	expect(list.meetings).toHaveLength(count);
	expect(list.scrollTop).toBe(300);
	// Must not start a next page during the check, or the count of requests below would be off.
	void list.loadTimeline();
	let next = 0;
	for (const [turn, size] of pages.entries()) {
		// The kept list stays whole until the last page of the check is in.
		expect(list.meetings).toHaveLength(count);
		const page = Array.from({ length: size }, () => next++);
		await asked[turn]!.answer(pageOf(page, `page ${turn}`));
	}
	expect(asked).toHaveLength(pages.length);
	expect(asked[0]!.question.team_id).toBe('3');
	expect(list.meetings).toHaveLength(left);
	expect(entries.get('?team=3')).toMatchObject({
		scrollTop: 300,
		cursor: `page ${pages.length - 1}`
	});
});

test('a kept list that can not be checked stays as it was', async () => {
	entries.set('', entryOf([1, 2]));
	const list = listAt();
	void list.open();
	await asked[0]!.fail();
	expect(ids(list)).toEqual([1, 2]);
	expect(list.error).toBe('');
	void list.loadTimeline();
	// The failed check did not touch the cursor, so the next page goes on from the kept one.
	expect(asked[1]!.cursor).toBe('kept');
});

test.each(['first page', 'next page', 'check of a kept list'])(
	'other filters replace a %s under way, whose answer touches neither list nor storage',
	async (during) => {
		if (during.startsWith('check')) entries.set('', entryOf([1]));
		const list = listAt();
		void list.open();
		if (during.startsWith('next')) {
			await asked[0]!.answer(pageOf([1], 'a'));
			void list.loadTimeline();
		}
		const late = asked.at(-1)!;
		list.moveTo({ address: '?unread=true', filters: { ...noFilters, unreadOnly: true } });
		void list.loadTimeline(true);
		await late.answer(pageOf([7], 'late'));
		// The first page for the new address is not here yet, so this must write nothing under it.
		list.save();
		expect(list.loading).toBe(true);
		expect(ids(list)).not.toContain(7);
		expect(entries.has('?unread=true')).toBe(false);
		await asked.at(-1)!.answer(pageOf([8]));
		expect(ids(list)).toEqual([8]);
		expect(ids(entries.get('?unread=true')!)).toEqual([8]);
		expect(JSON.stringify([...entries])).not.toContain('"id":7');
	}
);

test('an address that loads nothing keeps no list of other filters', async () => {
	const list = listAt('?range=7d', { period: '7d' });
	void list.open();
	await asked[0]!.answer(pageOf([1], 'a'));
	// Without days this asks for no dates, unlike the 7 days before, so the list does not belong
	// to the new address. Moving there had first saved it under the old one.
	list.moveTo({ address: '?range=custom', filters: { ...noFilters, period: 'custom' } });
	list.save();
	expect([...entries.keys()]).toEqual(['?range=7d']);
	// The list goes on as it began
	void list.loadTimeline();
	// A next page repeats the question its list began with: 5 March less 7 days.
	expect(asked[1]!.question.date_from).toBe('2026-02-26');
});

test('the place is kept once scrolling pauses, and more loads near the end', async () => {
	const list = listAt();
	void list.open();
	await asked[0]!.answer(pageOf([1], 'a'));
	// One pixel short of loading: 299 + 500 is 799, and the limit is 1000 - 200 = 800. At 300
	// below it is reached.
	list.handleScroll({ scrollTop: 299, clientHeight: 500, scrollHeight: 1000 });
	expect(asked).toHaveLength(1);
	expect(entries.get('')!.scrollTop).toBe(0);
	await vi.advanceTimersByTimeAsync(150);
	expect(entries.get('')!.scrollTop).toBe(299);
	list.handleScroll({ scrollTop: 300, clientHeight: 500, scrollHeight: 1000 });
	expect(asked).toHaveLength(2);
	// Ends both the open request and the save that waits for the second scroll, so the stored
	// place stays 299.
	list.close();
	await asked[1]!.answer(pageOf([2]));
	await vi.advanceTimersByTimeAsync(150);
	expect(entries.get('')).toMatchObject({ scrollTop: 299, meetings: [{ id: 1 }] });
});

test('a meeting is read once the backend has said so, also for answers that were on their way', async () => {
	const list = listAt();
	const first = { ...pageOf([], 'a', 1), meetings: [meeting(1, { is_unread: true }), meeting(2)] };
	void list.open();
	await asked[0]!.answer(first);
	markMeetingRead = () => Promise.reject(new Error('500'));
	await list.markMeetingRead(1);
	expect(list.unreadCount).toBe(1);
	markMeetingRead = async () => ({});
	// This request starts before the meeting is marked, and its answer still calls meeting 1
	// unread with a count of 1. The list has to correct both.
	void list.loadTimeline(true);
	await list.markMeetingRead(1);
	// Meeting 2 was not unread, so marking it must not lower the count.
	await list.markMeetingRead(2);
	expect(list.unreadCount).toBe(0);
	await asked[1]!.answer(first);
	expect(list.unreadCount).toBe(0);
	expect(list.meetings[0]!.is_unread).toBe(false);
});
