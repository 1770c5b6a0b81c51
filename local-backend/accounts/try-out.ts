import { randomBytes, randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import { addCapture, makeAtoms, type Capture } from '../capture/captures.ts';
import { readThoughts } from '../capture/thoughts.ts';
import { transcribe } from '../capture/transcripts.ts';
import { jsonBody, trimmed } from '../request.ts';
import { keepFile, type StoredFile } from '../store.ts';
import { signedIn, type Signed } from './sessions.ts';

const KEPT_MS = 7 * 24 * 3600_000;
/** A minute of speech, however generously the browser encodes it */
const LARGEST_AUDIO = 3_000_000;

/** What visitors without an account said, until somebody signs in and claims it. */
const unclaimed = new Map<string, Pick<Capture, 'mode' | 'text' | 'audio'> & { until: number }>();

export const tryOut = new Hono<Signed>();

tryOut.post('/api/v1/try-it-out', async (c) => {
	const started = performance.now();
	const { mode, text, audio } = await c.req.parseBody();
	let said = trimmed(text);
	let recording: StoredFile | null = null;
	if (mode === 'voice') {
		if (!(audio instanceof File) || !audio.size)
			return c.json({ detail: 'The recording is empty' }, 422);
		if (audio.size > LARGEST_AUDIO) return c.json({ detail: 'The recording is too long' }, 413);
		recording = keepFile(await audio.bytes(), audio.type);
		said = transcribe(recording, null) ?? '';
	} else if (mode !== 'text') return c.json({ detail: 'The mode is "text" or "voice"' }, 422);
	if (!said) return c.json({ detail: 'Please enter some text' }, 422);

	const temp_id = randomBytes(24).toString('base64url');
	unclaimed.set(temp_id, {
		mode,
		text: recording ? null : said,
		audio: recording,
		until: Date.now() + KEPT_MS
	});
	await wait(300);
	return c.json({
		temp_id,
		atoms: readThoughts(said).map((thought) => ({ id: randomUUID(), ...thought })),
		latency_ms: Math.round(performance.now() - started)
	});
});

tryOut.post('/api/v1/try-it-out/claim', signedIn, async (c) => {
	const temp_id = trimmed((await jsonBody(c)).temp_id);
	const found = unclaimed.get(temp_id);
	unclaimed.delete(temp_id);
	if (!found || found.until < Date.now())
		return c.json({ detail: 'This capture has expired or was already claimed' }, 404);
	const { until: _until, ...said } = found;
	return c.json({ claimed: makeAtoms(addCapture(c.get('person'), said)).length });
});
