import { randomBytes, randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import * as v from 'valibot';
import { addCapture, makeAtoms, type Capture } from '../capture/captures.ts';
import { readCapture } from '../capture/form.ts';
import { readThoughts } from '../capture/thoughts.ts';
import { transcribe } from '../capture/transcripts.ts';
import { bodyOf, refuse } from '../request.ts';
import { Table } from '../store.ts';
import { signedIn, type Signed } from './sessions.ts';

const KEPT_MS = 7 * 24 * 3600_000;
/** A minute of speech, however generously the browser encodes it */
const LARGEST_AUDIO = 3_000_000;

/** What visitors without an account said, until somebody signs in and claims it. */
type TryOut = Pick<Capture, 'id' | 'mode' | 'text' | 'audio'> & { temp_id: string; until: number };
const unclaimed = new Table<TryOut>('try_outs');

export const tryOut = new Hono<Signed>();

tryOut.post('/api/v1/try-it-out', async (c) => {
	const started = performance.now();
	const form = await readCapture(c, LARGEST_AUDIO);
	const said = form.mode === 'text' ? form.text : transcribe(form.audio, null)!;
	for (const { id } of unclaimed.list(({ until }) => until < Date.now())) unclaimed.remove(id);
	const { temp_id } = unclaimed.add({
		temp_id: randomBytes(24).toString('base64url'),
		mode: form.mode,
		text: form.mode === 'text' ? form.text : null,
		audio: form.mode === 'text' ? null : form.audio,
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
	const { temp_id } = await bodyOf(c, v.object({ temp_id: v.string() }));
	const found = unclaimed.list((one) => one.temp_id === temp_id && one.until > Date.now())[0];
	if (!found) refuse(404, 'This capture has expired or was already claimed');
	unclaimed.remove(found.id);
	const { mode, text, audio } = found;
	return c.json({ claimed: makeAtoms(addCapture(c.get('person'), { mode, text, audio })).length });
});
