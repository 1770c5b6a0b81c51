import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { readThoughts } from '../capture/thoughts.ts';
import { bodyOf } from '../request.ts';

/** "2025-03-04_weekly-sync.final.mp4" says "2025 03 04 weekly sync final". */
export function tidied(filename: string): string {
	const words = filename
		.replace(/\.[^./]+$/, '')
		.replace(/[\s._-]+/g, ' ')
		.trim();
	return words ? words[0]!.toUpperCase() + words.slice(1) : filename;
}

/** As many whole words as fit. */
const shortened = (text: string, length: number) =>
	text.length <= length ? text : `${text.slice(0, length - 1).replace(/\s+\S*$/, '')}…`;

export const naming = new Hono<Signed>();

const text = v.optional(v.string(), '');

naming.post('/api/v1/ai/generate-title', signedIn, async (c) => {
	const { context, fallback } = await bodyOf(c, v.object({ context: text, fallback: text }));
	const title = context.trim() ? readThoughts(context)[0]!.title : tidied(fallback);
	return c.json({ title: shortened(title, 80) });
});

naming.post('/api/v1/ai/generate-description', signedIn, async (c) => {
	const { context, maxLength } = await bodyOf(
		c,
		v.object({ context: text, maxLength: v.optional(v.number(), 150) })
	);
	return c.json({ description: shortened(context.replace(/\s+/g, ' ').trim(), maxLength) });
});
