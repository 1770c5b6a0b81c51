import { apiClient } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import { ApiError } from '#lib/api/refusal.ts';
import type { MeetingMedia } from '#lib/meetings/meeting.ts';
import { local } from '#lib/storage.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';

const noLanguages = ['', 'unknown', 'und', 'auto'];

function languageIn(code: string | null | undefined): string | null {
	const language = code?.trim().toLowerCase() ?? '';
	return noLanguages.includes(language) ? null : language;
}

const keyOf = (media: MeetingMedia, meetingId: string) =>
	`meeting-language-override:${media.id ?? meetingId}`;

/** What was heard or, until then, what somebody asked for on this device. */
export function languageOf(media: MeetingMedia, meetingId: string): string | null {
	const key = keyOf(media, meetingId);
	const heard = languageIn(media.detected_language);
	if (heard) local.remove(key);
	return heard ?? languageIn(local.get(key));
}

const refusals = new Map([
	[409, 'This meeting is already being processed. Try again once it finishes.'],
	[403, 'Only the meeting owner can change the language.']
]);

/** Has the recording written down again; then the page is loaded anew. */
export async function retranscribe(
	media: MeetingMedia,
	meetingId: string,
	language: string,
	reload = () => location.reload()
): Promise<void> {
	if (media.id == null) return;
	try {
		await apiClient.post(path`/api/v1/media/${media.id}/retranscribe`, { language, force: true });
	} catch (error) {
		const reason =
			error instanceof ApiError
				? (refusals.get(error.status) ?? 'Could not start the re-transcription.')
				: 'Could not reach the server. Check your connection and try again.';
		toastStore.add(reason, 'error');
		return;
	}
	const chosen = languageIn(language);
	if (chosen) local.set(keyOf(media, meetingId), chosen);
	toastStore.add('Re-transcribing in the new language. This can take a few minutes.', 'success');
	reload();
}
