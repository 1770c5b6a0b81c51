import type { ChatSearchHit } from '#lib/assistant/chat.ts';
import { debounce } from '#lib/debounce.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type * as chatRequests from './requests.ts';
import type { ChatId } from './requests.ts';

const PAUSE_MS = 250;

/** Finds chats by what was said in them. */
export class ChatSearch {
	searchQuery = $state('');
	readonly searchResults: Latest<ChatSearchHit[], [words: string]>;
	#typing = $state(false);
	readonly #soon = debounce(() => void this.searchChats(), PAUSE_MS);

	constructor(requests: typeof chatRequests) {
		this.searchResults = new Latest(
			async (words) => (await requests.searchChats(words)).results ?? []
		);
	}

	/** From the first key on, not only while the request runs */
	get searching() {
		return this.#typing || this.searchResults.loading;
	}
	get words() {
		return this.searchQuery.trim();
	}

	updateSearch(query: string) {
		this.searchQuery = query;
		this.#soon.cancel();
		this.searchResults.cancel();
		this.#typing = !!this.words;
		if (this.words) this.#soon();
		else this.searchResults.data = [];
	}

	clearSearch = () => this.updateSearch('');

	searchChats = () => {
		this.#typing = false;
		return this.searchResults.load(this.words);
	};

	/** After a chat is gone */
	forget(id: ChatId) {
		this.searchResults.data = this.searchResults.data?.filter(
			({ session_id }) => session_id !== id
		);
	}
}
