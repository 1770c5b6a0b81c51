import type { MeetingPage } from './meeting-page.svelte.ts';

type Kept = {
	title?: string;
	description?: string;
	summary?: string;
	segment?: { id: number | string; text: string };
	actionPoint?: MeetingPage['actionPoints']['dialog']['draft'];
};
type Written = Pick<MeetingPage, 'meeting' | 'summary' | 'transcript' | 'actionPoints'>;

/** What was typed on the page and isn't saved yet, as one text; empty when there is nothing. */
export function readUnsaved({ meeting, summary, transcript, actionPoints }: Written): string {
	const { title, description } = meeting.details;
	const { editedId } = transcript;
	const { draft } = actionPoints.dialog;
	const kept: Kept = {
		...(title.isEdited && { title: title.value }),
		...(description.isEdited && { description: description.value }),
		...(summary.isEditing && { summary: summary.text }),
		...(editedId != null && { segment: { id: editedId, text: transcript.editedText } }),
		...(draft && { actionPoint: draft })
	};
	return Object.keys(kept).length ? JSON.stringify(kept) : '';
}

export function resumeUnsaved(
	text: string,
	{ meeting, summary, transcript, actionPoints }: Written
) {
	const kept: Kept = JSON.parse(text);
	const { title, description } = meeting.details;
	title.value = kept.title ?? title.value;
	description.value = kept.description ?? description.value;
	if (kept.summary !== undefined) {
		summary.text = kept.summary;
		summary.isEditing = true;
	}
	if (kept.segment) {
		transcript.editedId = kept.segment.id;
		transcript.editedText = kept.segment.text;
	}
	if (kept.actionPoint) actionPoints.dialog.resume(kept.actionPoint);
}
