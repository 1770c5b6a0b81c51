import type { ChatMessageInput } from '#lib/assistant/chat.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { session } from '#lib/storage.ts';
import type { ChatId } from './requests.ts';

/** A message that got no reply. It outlives a reload, so that it can still be tried again. */
export type Unanswered = {
	input: ChatMessageInput;
	/** The chat's last message before it */
	after?: number;
	error: string;
};

const placeOf = (id: ChatId) => `unanswered_${id}:${authStore.userId ?? ''}`;

export const findUnanswered = (id: ChatId) => session.getJson(placeOf(id)) as Unanswered | null;

/** With nothing it is forgotten. */
export function keepUnanswered(id: ChatId, message: Unanswered | undefined) {
	if (message) session.set(placeOf(id), JSON.stringify(message));
	else session.remove(placeOf(id));
}
