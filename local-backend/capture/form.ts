import type { Context } from 'hono';
import * as v from 'valibot';
import { formOf, sentFile } from '../form.ts';
import { filled, refuse } from '../request.ts';

const shared = { client_capture_id: v.optional(v.string()), language: v.optional(v.string()) };

const captureForm = v.variant(
	'mode',
	[
		v.object({ mode: v.literal('text'), text: filled('text is empty'), ...shared }),
		v.object({ mode: v.literal('voice'), audio: sentFile('The recording is empty'), ...shared })
	],
	'mode is "voice" or "text"'
);

/** What somebody typed or said; `largest` is how many bytes a recording may have. */
export async function readCapture(c: Context, largest: number) {
	const form = await formOf(c, captureForm);
	if (form.mode === 'voice' && form.audio.size > largest) refuse(413, 'The recording is too long');
	return form;
}
