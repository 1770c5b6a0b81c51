import { handOver, type UploadSource } from '#lib/meetings/intake/hand-over.ts';
import { uploadMedia } from '#lib/meetings/intake/media-upload.ts';
import type { MeetingUpload } from '../meeting-upload.svelte.ts';

type TextAbout = { title: string; description: string; project_id?: number } & Record<
	string,
	string | number | undefined
>;

/** Makes a meeting of a text, which goes out as a small file. */
export const sendText = (
	upload: MeetingUpload,
	source: UploadSource,
	file: { name: string; text: string },
	{ title, description, project_id, ...others }: TextAbout,
	onsent?: () => void
) =>
	upload.run(source, async () => {
		const sent = await uploadMedia(new File([file.text], file.name, { type: 'text/plain' }), {
			title: `${title} ${new Date().toLocaleString()}`,
			description,
			language: 'en',
			...others,
			project_id
		});
		onsent?.();
		return handOver(sent);
	});
