import type { MeetingDetails } from './details.svelte.ts';
import type { SummaryEditor } from './summary/summary-editor.svelte.ts';

type Kept = { title?: string; description?: string; summary?: string };

/** What was typed on the page and isn't saved yet, as one text; empty when there is nothing. */
export function readUnsaved(
	{ title, description }: MeetingDetails,
	summary: SummaryEditor
): string {
	const kept: Kept = {
		...(title.isEdited && { title: title.value }),
		...(description.isEdited && { description: description.value }),
		...(summary.isEditing && { summary: summary.text })
	};
	return Object.keys(kept).length ? JSON.stringify(kept) : '';
}

export function resumeUnsaved(text: string, details: MeetingDetails, summary: SummaryEditor) {
	const kept: Kept = JSON.parse(text);
	details.title.value = kept.title ?? details.title.value;
	details.description.value = kept.description ?? details.description.value;
	if (kept.summary === undefined) return;
	summary.text = kept.summary;
	summary.isEditing = true;
}
