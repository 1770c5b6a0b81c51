import { debounce } from '../debounce.ts';
import { Latest } from '../latest.svelte.ts';
import { fetchSearchResults, type SearchAnswer } from './search.ts';

const PAUSE_MS = 300;
const MIN_LENGTH = 2;
const nothing: SearchAnswer = { results: [], total_results: 0 };

/** The header's search while somebody types: only the latest text of an open list counts. */
export class SearchBox {
	query = $state('');
	open = $state(false);
	/** Row that the keyboard is on; -1 for none */
	selected = $state(-1);
	#typing = $state(false);
	#answer: Latest<SearchAnswer, [string]>;
	#searchSoon = debounce(() => void this.#search(), PAUSE_MS);

	constructor(search = fetchSearchResults) {
		this.#answer = new Latest((query) => search({ query, limit: 10 }), nothing);
	}

	get results() {
		return this.#answer.data!.results;
	}
	get total() {
		return this.#answer.data!.total_results;
	}
	/** From the first key on, so that nothing is called missing before it was looked for */
	get loading() {
		return this.#typing || this.#answer.loading;
	}
	get error() {
		return this.#answer.error ? 'Search failed. Please try again.' : null;
	}

	type(query: string) {
		this.query = query;
		this.#answer.cancel();
		if (query.length < MIN_LENGTH) {
			this.close();
			this.#answer.cancel(nothing);
			return;
		}
		this.open = true;
		this.#typing = true;
		this.#searchSoon();
	}

	/** Moves among the rows; above the first one none is selected. */
	move(by: 1 | -1) {
		this.selected = Math.max(-1, Math.min(this.results.length - 1, this.selected + by));
	}

	close() {
		this.open = false;
		this.selected = -1;
		this.#typing = false;
		this.#searchSoon.cancel();
		this.#answer.cancel();
	}

	async #search() {
		this.#typing = false;
		if (await this.#answer.load(this.query)) this.selected = -1;
		else if (this.#answer.error) console.error('Search error:', this.#answer.error);
	}
}
