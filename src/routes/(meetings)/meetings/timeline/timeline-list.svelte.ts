import { debounce } from '#lib/debounce.ts';
import {
	mergeTimelinePages,
	shouldFetchMoreTimelinePages,
	type TimelinePage
} from '#lib/meetings/timeline-cache.ts';
import { readTimelineEntry, writeTimelineEntry } from './cache-entry.ts';
import { timelineQuestion, type TimelineFilters, type TimelineQuestion } from './filters.ts';
import * as timelineRequests from './requests.ts';
import type { TimelineMeeting } from './requests.ts';

const NEAR_END_PX = 200;
const SCROLL_PAUSE_MS = 150;
const FAILED = 'Could not load your meeting timeline. Check your connection and try again.';

/** What one address of the timeline asks for. */
export type TimelineView = {
	/** Its query, with the "?" */
	address: string;
	filters: TimelineFilters;
};

type ScrollBox = Pick<Element, 'scrollTop' | 'clientHeight' | 'scrollHeight'>;

type Options = {
	requests?: Pick<typeof timelineRequests, 'fetchTimelinePage' | 'markMeetingRead'>;
	entries?: { read: typeof readTimelineEntry; write: typeof writeTimelineEntry };
	now?: () => Date;
};

/**
 * The meetings of one person's timeline, loaded page by page. Each address keeps its list and place
 * in the tab, so that whoever comes back finds them at once.
 */
export class TimelineList {
	#meetings = $state.raw<TimelineMeeting[]>([]);
	#hasMore = $state(true);
	#unreadCount = $state(0);
	#loading = $state(false);
	#revalidating = $state(false);
	#error = $state('');
	/** Grows whenever another list has begun, which shows from `scrollTop` on */
	#beginning = $state(0);
	/** Where the list stands; the box may show something else meanwhile */
	scrollTop = 0;

	#userId: string;
	#view: TimelineView;
	#options: Required<Options>;
	#question!: TimelineQuestion;
	#cursor: string | null = null;
	/** Whether the list is what the address asks for: not while its first page is on its way */
	#isCurrent = false;
	#request = new AbortController();
	/** Answers that were on their way when a meeting was read still call it new */
	#read = new Set<number>();

	constructor(userId: string, view: TimelineView, options: Options = {}) {
		this.#userId = userId;
		this.#view = view;
		this.#options = {
			requests: timelineRequests,
			entries: { read: readTimelineEntry, write: writeTimelineEntry },
			now: () => new Date(),
			...options
		};
	}

	get meetings() {
		return this.#meetings;
	}
	get hasMore() {
		return this.#hasMore;
	}
	get unreadCount() {
		return this.#unreadCount;
	}
	get loading() {
		return this.#loading;
	}
	/** Whether the next page can be asked for */
	get isReady() {
		return !this.#loading && !this.#revalidating && this.#hasMore;
	}
	get error() {
		return this.#error;
	}
	get beginning() {
		return this.#beginning;
	}

	/** Shows what the tab has kept and checks it, or loads the first page. */
	open(): Promise<void> {
		const kept = this.#options.entries.read(this.#view.address, this.#userId);
		if (!kept) return this.loadTimeline(true);
		this.#meetings = kept.meetings;
		this.#cursor = kept.cursor;
		this.#hasMore = kept.hasMore;
		this.#unreadCount = kept.unreadCount;
		this.#begin(kept.scrollTop);
		return this.#revalidateTimeline(kept.meetings.length);
	}

	/** The page has another address; the list stays until the next first page. */
	moveTo(view: TimelineView) {
		this.save();
		this.#view = view;
		const question = timelineQuestion(view.filters, this.#options.now());
		if (JSON.stringify(question) !== JSON.stringify(this.#question)) this.#isCurrent = false;
	}

	/** Adds the next page. A first page takes the place of everything, also of what is under way. */
	loadTimeline = async (reset = false): Promise<void> => {
		if (!reset && !this.isReady) return;
		const signal = this.#startRequest();
		this.#loading = true;
		this.#error = '';
		if (reset) this.#ask();
		const page = await this.#fetchPage(signal, reset ? null : this.#cursor);
		if (signal.aborted) return;
		this.#loading = false;
		if (page) {
			this.#take([page], reset ? [] : this.#meetings);
			if (reset) this.#begin(0);
			return this.save();
		}
		this.#error = FAILED;
		if (!reset) return;
		this.#isCurrent = false;
		this.#meetings = [];
		this.#cursor = null;
		this.#hasMore = true;
	};

	/** Brings a kept list up to date, as far as it went. A failure leaves it as it is. */
	async #revalidateTimeline(cachedCount: number) {
		const signal = this.#startRequest();
		this.#revalidating = true;
		this.#ask();
		const pages: TimelinePage<TimelineMeeting>[] = [];
		let page: TimelinePage<TimelineMeeting> | null;
		let fetched = 0;
		do {
			page = await this.#fetchPage(signal, pages.at(-1)?.next_cursor);
			if (signal.aborted) return;
			if (!page) break;
			pages.push(page);
			fetched += page.meetings.length;
		} while (
			shouldFetchMoreTimelinePages({
				fetched,
				cachedCount,
				pagesFetched: pages.length,
				hasMore: page.has_more,
				lastPageWasEmpty: page.meetings.length === 0
			})
		);
		this.#revalidating = false;
		if (!page) return;
		this.#take(pages);
		this.save();
	}

	/** Follows the list's own scrolling. */
	handleScroll(box: ScrollBox) {
		this.scrollTop = box.scrollTop;
		this.loadNearEnd(box);
		this.#saveSoon();
	}

	loadNearEnd({ scrollTop, clientHeight, scrollHeight }: ScrollBox) {
		if (scrollTop + clientHeight >= scrollHeight - NEAR_END_PX) void this.loadTimeline();
	}

	markMeetingRead = async (id: number): Promise<void> => {
		try {
			await this.#options.requests.markMeetingRead(id);
		} catch (error) {
			console.error('Error marking meeting as read:', error);
			return;
		}
		this.#read.add(id);
		this.#show(this.#meetings, this.#unreadCount);
	};

	/** Keeps the list and its place for the next visit to this address. */
	save() {
		this.#saveSoon.cancel();
		if (!this.#isCurrent) return;
		this.#options.entries.write(this.#view.address, {
			userId: this.#userId,
			meetings: this.#meetings,
			cursor: this.#cursor,
			hasMore: this.#hasMore,
			unreadCount: this.#unreadCount,
			scrollTop: this.scrollTop
		});
	}

	/** Whatever is still under way changes and keeps nothing any more. */
	close() {
		this.#request.abort();
		this.#saveSoon.cancel();
		this.#isCurrent = false;
	}

	#saveSoon = debounce(() => this.save(), SCROLL_PAUSE_MS);

	#startRequest(): AbortSignal {
		this.#request.abort();
		this.#request = new AbortController();
		this.#loading = false;
		this.#revalidating = false;
		return this.#request.signal;
	}

	/** Every page of a list answers the same question, whatever is chosen or typed meanwhile. */
	#ask() {
		this.#question = timelineQuestion(this.#view.filters, this.#options.now());
	}

	#begin(scrollTop: number) {
		this.#isCurrent = true;
		this.scrollTop = scrollTop;
		this.#beginning++;
	}

	async #fetchPage(signal: AbortSignal, cursor: string | null = null) {
		try {
			const page = await this.#options.requests.fetchTimelinePage(this.#question, cursor, signal);
			const { next_cursor } = page;
			// The same place again would go round for ever
			const has_more = page.has_more && !!next_cursor && next_cursor !== cursor;
			return { ...page, has_more };
		} catch (error) {
			if (!signal.aborted) console.error('Error loading meetings:', error);
			return null;
		}
	}

	#take(pages: TimelinePage<TimelineMeeting>[], before: TimelineMeeting[] = []) {
		const { meetings, cursor, hasMore, unreadCount } = mergeTimelinePages(
			pages,
			this.#unreadCount
		)!;
		this.#cursor = cursor;
		this.#hasMore = hasMore;
		const known = new Set<number>();
		const joined = [...before, ...meetings].filter(({ id }) => !known.has(id) && known.add(id));
		this.#show(joined, unreadCount);
	}

	#show(meetings: TimelineMeeting[], unreadCount: number) {
		const isRead = ({ id, is_unread }: TimelineMeeting) => !!is_unread && this.#read.has(id);
		this.#unreadCount = Math.max(0, unreadCount - meetings.filter(isRead).length);
		this.#meetings = meetings.map((meeting) =>
			isRead(meeting) ? { ...meeting, is_unread: false } : meeting
		);
	}
}
