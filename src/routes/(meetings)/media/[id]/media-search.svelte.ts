import { debounce } from '#lib/debounce.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { SearchBox } from '#lib/search/search-box.svelte.ts';
import {
	fetchSearchResults,
	fetchSearchSuggestions,
	recentSearches,
	type SearchAnswer,
	type SearchResult
} from '#lib/search/search.ts';

const PAUSE_MS = 200;
const MIN_LENGTH = 2;

type Options = {
	limit: () => number;
	onanswer: (query: string, results: SearchResult[]) => void;
	requests?: {
		fetchSearchResults: (search: { query: string; limit: number }) => Promise<SearchAnswer>;
		fetchSearchSuggestions: typeof fetchSearchSuggestions;
	};
};

/** A search that also offers what somebody may be about to type, until there are results. */
export class MediaSearch {
	readonly box: SearchBox;
	#hasAnswer = $state(false);
	#suggestions: Latest<string[], [string]>;
	#suggestSoon = debounce(() => void this.#suggest(), PAUSE_MS);

	constructor({ limit, onanswer, requests }: Options) {
		const { fetchSearchResults: search, fetchSearchSuggestions: suggest } = requests ?? {
			fetchSearchResults,
			fetchSearchSuggestions
		};
		this.box = new SearchBox(async ({ query }) => {
			const answer = await search({ query, limit: limit() });
			if (query !== this.box.query) return answer;
			this.#hasAnswer = true;
			recentSearches.addQuery(query);
			onanswer(query, answer.results);
			return answer;
		});
		this.#suggestions = new Latest((query) => suggest({ query, limit: 5 }), []);
	}

	/** Empty once they have given way to results. */
	get suggestions(): string[] {
		return this.#hasAnswer ? [] : this.#suggestions.data!;
	}

	type(query: string) {
		this.#hasAnswer = false;
		this.box.type(query);
		this.#suggestions.cancel(query.length < MIN_LENGTH ? [] : undefined);
		if (query.length < MIN_LENGTH) this.#suggestSoon.cancel();
		else this.#suggestSoon();
	}

	/** Takes a suggestion, or searches for the same again. */
	searchFor(query: string) {
		if (query.length < MIN_LENGTH) return;
		this.#suggestSoon.cancel();
		this.#suggestions.cancel([]);
		this.box.type(query);
	}

	move(by: 1 | -1) {
		const rows = this.suggestions.length || this.box.results.length;
		this.box.selected = Math.max(-1, Math.min(rows - 1, this.box.selected + by));
	}

	/** Shows again what was found last. */
	reopen() {
		this.#hasAnswer = this.box.results.length > 0;
		this.box.open =
			this.box.query.length >= MIN_LENGTH && (this.#hasAnswer || this.suggestions.length > 0);
	}

	close() {
		this.#suggestSoon.cancel();
		this.box.close();
	}

	async #suggest() {
		if (await this.#suggestions.load(this.box.query)) return;
		if (this.#suggestions.error) console.error('Suggestions error:', this.#suggestions.error);
	}
}
