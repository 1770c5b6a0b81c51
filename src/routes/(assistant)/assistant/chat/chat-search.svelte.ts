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
	/** From the first key on, not only while the request runs */
	searching = $state(false);
	readonly #soon = debounce(() => void this.searchChats(), PAUSE_MS);

	constructor(requests: typeof chatRequests) {
		this.searchResults = new Latest(
			async (words) => (await requests.searchChats(words)).results ?? []
		);
	}

	get words() {
		return this.searchQuery.trim();
	}

	updateSearch(query: string) {
		this.searchQuery = query;
		this.#soon.cancel();
		this.searchResults.cancel();
		this.searching = !!this.words;
		if (this.words) this.#soon();
		else this.searchResults.data = [];
	}

	clearSearch = () => this.updateSearch('');

	searchChats = async () => {
		this.searching = true;
		await this.searchResults.load(this.words);
		if (!this.searchResults.loading) this.searching = false;
	};

	/** After a chat is gone */
	forget(id: ChatId) {
		this.searchResults.data = this.searchResults.data?.filter(
			({ session_id }) => session_id !== id
		);
	}
}
