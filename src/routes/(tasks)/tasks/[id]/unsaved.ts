import type { Conversation } from './conversation/conversation.svelte.ts';
import type { TaskDetails } from './details/task-details.svelte.ts';

type Kept = { title?: string; notes?: string; text?: string };

/** What was typed on the page and isn't sent yet, as one text; empty when there is nothing. */
export function readUnsaved({ isEdited, title, notes }: TaskDetails, { text }: Conversation) {
	const kept: Kept = { ...(isEdited && { title, notes }), ...(text.trim() && { text }) };
	return Object.keys(kept).length ? JSON.stringify(kept) : '';
}

export function resumeUnsaved(kept: string, details: TaskDetails, conversation: Conversation) {
	const { title, notes, text } = JSON.parse(kept) as Kept;
	conversation.text = text ?? '';
	if (title === undefined) return;
	details.edit();
	details.title = title;
	details.notes = notes ?? '';
}
