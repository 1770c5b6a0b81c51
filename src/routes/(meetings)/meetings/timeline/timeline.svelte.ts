import type { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { debounce } from '#lib/debounce.ts';
import {
	noFilters,
	readTimelineFilters,
	timelineAddress,
	withoutTag,
	withTag,
	type Period,
	type TimelineFilters
} from './filters.ts';
import { TimelineList } from './timeline-list.svelte.ts';

export type NewTag = UnsentForm<{ type: string; value: string }>;

const TYPING_PAUSE_MS = 700;

/** What is chosen on the page, which its address always tells, and the list that comes of it. */
export class Timeline {
	#filters = $state.raw(noFilters);
	/** The tag filter that is being typed */
	readonly newTag: NewTag;
	readonly list: TimelineList;
	#address: string;
	#openAddress: (address: string) => void;

	constructor(
		userId: string,
		address: string,
		newTag: NewTag,
		openAddress: (address: string) => void
	) {
		this.newTag = newTag;
		this.#address = address;
		this.#openAddress = openAddress;
		this.#filters = readTimelineFilters(address);
		this.list = new TimelineList(userId, this.#view);
	}

	get filters() {
		return this.#filters;
	}

	get #view() {
		return { address: this.#address, filters: this.#filters };
	}

	/** The address has changed. When somebody else did that, such as the way back, it holds. */
	followAddress(address: string) {
		if (address === this.#address) return;
		this.#searchSoon.cancel();
		this.#address = address;
		this.#filters = readTimelineFilters(address);
		this.list.moveTo(this.#view);
		void this.list.loadTimeline(true);
	}

	change(change: Partial<TimelineFilters>) {
		this.#filters = { ...this.#filters, ...change };
		this.applyTimelineFilters();
	}

	typeSearch(search: string) {
		this.#filters = { ...this.#filters, search };
		this.#searchSoon();
	}

	choosePeriod(period: Period) {
		const { from, to } = this.#filters;
		if (period !== 'custom' || from || to) return this.change({ period });
		this.#filters = { ...this.#filters, period };
		this.#syncTimelineUrl();
	}

	addTag(type: string, value: string) {
		const tags = withTag(this.#filters.tags, type, value);
		if (tags !== this.#filters.tags) this.change({ tags });
	}

	removeTag(type: string, value: string) {
		this.change({ tags: withoutTag(this.#filters.tags, type, value) });
	}

	clearTimelineFilters = () => {
		this.newTag.discard();
		this.change(noFilters);
	};

	applyTimelineFilters = () => {
		this.#syncTimelineUrl();
		void this.list.loadTimeline(true);
	};

	/** Whoever is on the way to another page must not be called back. */
	leave() {
		this.#searchSoon.cancel();
		this.list.save();
	}

	close = () => {
		this.#searchSoon.cancel();
		this.list.close();
	};

	#searchSoon = debounce(() => this.applyTimelineFilters(), TYPING_PAUSE_MS);

	#syncTimelineUrl() {
		this.#searchSoon.cancel();
		const address = timelineAddress(this.#filters);
		const isNew = address !== this.#address;
		this.#address = address;
		this.list.moveTo(this.#view);
		if (isNew) this.#openAddress(address);
	}
}
