import { beginTry, type Tried } from '#lib/meetings/intake/first-try.ts';
import { handOver, type UploadSource } from '#lib/meetings/intake/hand-over.ts';
import { uploadMedia } from '#lib/meetings/intake/media-upload.ts';
import type { MeetingUpload } from '#lib/meetings/intake/meeting-upload.svelte.ts';
import type { UnsentForm } from '#lib/unsent-form.svelte.ts';

type TextAbout = { title: string; description: string; project_id?: number } & Record<
	string,
	string | number | undefined
>;

/** Makes a meeting of a text, which goes out as a small file. */
export async function sendText<Fields extends { tried: Tried }>(
	form: UnsentForm<Fields>,
	upload: MeetingUpload,
	source: UploadSource,
	file: { name: string; text: string },
	{ title, description, project_id, ...others }: TextAbout
): Promise<void> {
	if (form.saving.busy) return;
	const { at, made } = beginTry(form, JSON.stringify([file.text, others, project_id]));
	const name = `${title} ${new Date(at).toLocaleString()}`;
	await form.send(async () => {
		await upload.run(source, async () => {
			const known = await made(name);
			if (known) return handOver({ meeting_id: known.id });
			const sent = new File([file.text], file.name, { type: 'text/plain' });
			const about = { title: name, description, language: 'en', ...others, project_id };
			return handOver(await uploadMedia(sent, about));
		});
		if (upload.error) throw new Error(upload.error);
		return true;
	});
}
