import type { ChatMessageInput } from '#lib/assistant/chat.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { session } from '#lib/storage.ts';

/** A message that got no reply. It outlives a reload, so that it can still be tried again. */
export type Unanswered = {
	input: ChatMessageInput;
	/** The chat's last message before it */
	after?: number;
	error: string;
};

/** What one person left without a reply, however late that turns out. */
export class UnansweredMessages {
	readonly #writer = authStore.userId ?? '';

	find(chat: string | number) {
		return session.getJson(this.#placeOf(chat)) as Unanswered | null;
	}

	/** With nothing it is forgotten. */
	keep(chat: string | number, message: Unanswered | undefined) {
		if (message) session.set(this.#placeOf(chat), JSON.stringify(message));
		else session.remove(this.#placeOf(chat));
	}

	#placeOf(chat: string | number) {
		return `unanswered_${chat}:${this.#writer}`;
	}
}
