import { setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import * as v from 'valibot';
import type { AiCall, AiLogReplayResult } from '../../src/lib/admin/ai-logs.ts';
import { signedIn, superuser, type Signed } from '../accounts/sessions.ts';
import { DAY_MS } from '../days.ts';
import { bodyOf, checked, refuse } from '../request.ts';
import { addCall, calls } from './ai-calls.ts';
import { providers } from './ai-models.ts';

const REPLAY_MS = 1000;

const days = v.pipe(
	v.optional(v.string(), '90'),
	v.transform(Number),
	v.integer('Choose between 1 and 365 days'),
	v.minValue(1, 'Choose between 1 and 365 days'),
	v.maxValue(365, 'Choose between 1 and 365 days')
);

const has = (text: string | null | undefined, wanted = '') =>
	!wanted || !!text?.toLowerCase().includes(wanted.trim().toLowerCase());

export const aiLogs = new Hono<Signed>().basePath('/api/v1/admin/ai-logs');

aiLogs.use(signedIn, superuser);

aiLogs.get('/', (c) => {
	const { request_type, model, provider, success, ...others } = c.req.query();
	const since = new Date(Date.now() - checked(days, others.days) * DAY_MS).toISOString();
	const items = calls
		.list(
			(call) =>
				call.created_at >= since &&
				has(call.request_type, request_type) &&
				has(call.model, model) &&
				has(call.provider, provider) &&
				(!success || String(call.success) === success)
		)
		.reverse()
		.map(({ id, request_type, model, provider, success, created_at, response_time }): AiCall => ({
			id,
			request_type,
			model,
			provider,
			success,
			created_at,
			response_time
		}));
	return c.json({ items });
});

const callNamed = (id: string) => calls.get(id) ?? refuse(404, 'No such call');

aiLogs.get('/:id', (c) => {
	const { answer: _answer, ...call } = callNamed(c.req.param('id'));
	return c.json(call);
});

const temperature = 'The temperature has to lie between 0 and 2';
const text = v.optional(v.nullable(v.string()));

const changes = v.object({
	model: text,
	processing_location: v.optional(v.nullable(v.picklist(['local', 'cloud']))),
	temperature: v.optional(
		v.nullable(v.pipe(v.number(), v.minValue(0, temperature), v.maxValue(2, temperature)))
	),
	system_prompt: text
});

/** The rules know no model: whichever is asked says the same. */
aiLogs.post('/:id/replay', async (c) => {
	const { request_type, prompt, answer, ...call } = callNamed(c.req.param('id'));
	const { model, processing_location, system_prompt } = await bodyOf(c, changes);
	await wait(REPLAY_MS);
	const [local, cloud] = providers;
	const elsewhere = processing_location && (processing_location === 'local' ? local : cloud);
	const { success, response, error_message } = addCall({
		request_type,
		prompt,
		answer,
		provider: elsewhere ? elsewhere.type : (call.provider ?? ''),
		model: model || (elsewhere ? elsewhere.default_model : (call.model ?? '')),
		system_prompt: system_prompt ?? call.system_prompt,
		seconds: REPLAY_MS / 1000
	});
	return c.json({
		success,
		response: response ?? '',
		error: error_message ?? ''
	} satisfies AiLogReplayResult);
});
