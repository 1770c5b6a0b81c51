import { ApiError, ConnectionError, messageOf, UNREACHABLE } from '#lib/api/refusal.ts';
import { debounce } from '#lib/debounce.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type { SearchAnswer } from '#lib/search/search.ts';
import * as searchRequests from './requests.ts';

export type SearchMode = 'keyword' | 'semantic';

const PAUSE_MS = 300;
const nothing: SearchAnswer = { results: [], total_results: 0 };

const modes = {
	keyword: { log: 'Search error:', failure: 'Could not run the search.' },
	semantic: { log: 'Semantic search error:', failure: 'Could not run the semantic search.' }
};

/** What is looked for, and what was found for it last. */
export class SearchPage {
	query = $state('');
	mode = $state<SearchMode>('keyword');
	/** The only type that a search for words finds; null for all */
	typeFilter = $state<string | null>(null);
	includeAtoms = $state(false);
	#typing = $state(false);
	#answer: Latest<SearchAnswer>;
	#searchSoon = debounce(() => void this.search(), PAUSE_MS);

	constructor(requests = searchRequests) {
		this.#answer = new Latest(
			() =>
				this.mode === 'semantic'
					? requests.searchMeaning(this.query, this.includeAtoms)
					: requests.searchWords(this.query, this.typeFilter),
			nothing
		);
	}

	get results() {
		return this.#answer.data!.results;
	}
	get total() {
		return this.#answer.data!.total_results;
	}
	/** From the first key on, so that nothing is called missing before it was looked for */
	get searching() {
		return this.#typing || this.#answer.loading;
	}
	/** The backend has no search by meaning */
	get #isOff() {
		return this.mode === 'semantic' && this.#status === 404;
	}
	get #status() {
		const { error } = this.#answer;
		return error instanceof ApiError ? error.status : undefined;
	}
	get error(): string | null {
		const { error } = this.#answer;
		if (!error) return null;
		if (this.#isOff)
			return 'Semantic search is not switched on for this instance. Switch to Keyword to search.';
		if (error instanceof ConnectionError) return UNREACHABLE;
		return messageOf(error, modes[this.mode].failure);
	}
	/** Whether trying again can't help */
	get isForbidden() {
		return this.#isOff || this.#status === 403;
	}

	type(query: string) {
		this.query = query;
		this.#answer.cancel();
		this.#typing = !!query;
		if (query) this.#searchSoon();
		else void this.search();
	}

	/** A choice beside the box searches at once. */
	choose(change: Partial<Pick<SearchPage, 'mode' | 'typeFilter' | 'includeAtoms'>>) {
		Object.assign(this, change);
		void this.search();
	}

	search = async () => {
		this.stop();
		if (!this.query.trim()) {
			this.#answer.cancel(nothing);
			return;
		}
		const { mode } = this;
		await this.#answer.load();
		const { error } = this.#answer;
		if (!error) return;
		if (this.#isOff) this.#answer.data = nothing;
		else console.error(modes[mode].log, error);
	};

	/** Forgets the search that waits for the next key. */
	stop() {
		this.#searchSoon.cancel();
		this.#typing = false;
	}
}
