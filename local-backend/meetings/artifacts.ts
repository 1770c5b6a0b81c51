/*
 * Serves the summary and the note cards of a meeting's write-up, saves an edited summary and has
 * the notes written again. Reading copes with a meeting that has no write-up and answers with an
 * empty text or no cards. Saving asks for a write-up that it can store into.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf } from '../request.ts';
import { meetingFor, touch } from './meetings.ts';
import { asHtml } from './record.ts';
import { writeUpFor, writeUpOf, type WriteUp } from './write-ups.ts';
import { writeAnalysis } from './writing.ts';

export const artifacts = new Hono<Signed>();
const address = '/api/v1/meetings/:id';

artifacts.get(`${address}/summary/raw`, signedIn, (c) =>
	c.json({ markdown: writeUpOf(meetingFor(c.get('person'), c.req.param('id')))?.summary ?? '' })
);

artifacts.patch(`${address}/summary`, signedIn, async (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	const { summary } = await bodyOf(c, v.object({ summary: v.string() }));
	writeUpFor(meeting).summary = summary;
	touch(meeting);
	// The stored text stays as it was sent; only the answer is turned into HTML.
	return c.json({ summary: asHtml(summary) });
});

/**
 * Spreading undefined adds nothing, so without a write-up the answer is just an empty list of
 * cards.
 */
const notesAnswer = (writeUp: WriteUp | undefined) => ({
	cards: writeUp?.cards ?? [],
	...writeUp?.written_by.notes
});

artifacts.get(`${address}/notes`, signedIn, (c) =>
	c.json(notesAnswer(writeUpOf(meetingFor(c.get('person'), c.req.param('id')))))
);

/**
 * Any other name is refused before anything is written; a model left out is passed on as
 * undefined.
 */
const model = v.optional(v.picklist(['claude-opus-5', 'gpt-5.6-luna', 'ollama']));

artifacts.post(`${address}/notes/regenerate`, signedIn, async (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	writeAnalysis(meeting, (await bodyOf(c, v.object({ model }))).model);
	return c.json(notesAnswer(writeUpOf(meeting)));
});
