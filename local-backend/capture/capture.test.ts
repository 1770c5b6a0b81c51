// @vitest-environment node
import { expect, test, vi } from 'vitest';
import type { Atom } from '../../src/lib/capture/atoms/atom.ts';
import type { CaptureReceipt } from '../../src/lib/capture/capture.ts';
import { backend } from '../app.ts';
import { signIn, freshPerson } from '../test-person.ts';
import { people } from '../world.ts';
import { addAtom, atomRecord } from './atoms.ts';
import { streaks } from './progress.ts';
import { readThoughts } from './thoughts.ts';

async function somebody() {
	const person = await freshPerson({ has_captured_before: false });
	const { token } = await signIn(person.username, person.password);
	const record = people.get(person.id)!;
	return {
		...person,
		add: (details: Partial<Atom> & { title: string }) => atomRecord(addAtom(record, details)),
		raw: (path: string, init: RequestInit = {}) =>
			backend.request(path, {
				...init,
				headers: { Authorization: `Bearer ${token}`, ...init.headers }
			}),
		async capture(fields: Record<string, string | Blob>, path = '/api/v1/capture/receipts') {
			const body = new FormData();
			for (const [name, value] of Object.entries(fields)) body.set(name, value);
			const answer = await this.raw(path, { method: 'POST', body });
			const sent = (await answer.json()) as CaptureReceipt & { atoms: Atom[] };
			return { status: answer.status, body: sent };
		},
		/** The atoms of a capture, once it has left processing. */
		async outcome(backup_id: string) {
			const backup = await vi.waitFor(
				async () => {
					const { body } = await this.ask('GET', `/api/v1/capture/backup/${backup_id}`);
					expect(body.status).not.toBe('processing');
					return body;
				},
				{ timeout: 4000, interval: 100 }
			);
			const ids: string[] = JSON.parse(backup.result_atom_ids ?? '[]');
			const atoms = await Promise.all(ids.map((id) => this.ask('GET', `/api/v1/atoms/${id}`)));
			return { status: backup.status, atoms: atoms.map((answer) => answer.body as Atom) };
		}
	};
}

const recording = () => new Blob([new Uint8Array(90_000)], { type: 'audio/webm' });

test.concurrent('a capture sent twice is kept once and becomes atoms', async () => {
	const anna = await somebody();
	const sent = {
		mode: 'text',
		client_capture_id: 'one',
		text: 'Call Bo about the budget tomorrow. Should we raise the price?'
	};
	const first = await anna.capture(sent);
	expect(first).toMatchObject({ status: 202, body: { status: 'processing' } });
	expect((await anna.capture(sent)).body.backup_id).toBe(first.body.backup_id);

	const { status, atoms } = await anna.outcome(first.body.backup_id);
	expect(status).toBe('processed');
	expect(atoms.map((atom) => atom.atom_type)).toEqual(['task', 'question']);
	expect((await anna.ask('GET', '/api/v1/atoms')).body).toHaveLength(2);
	expect((await anna.capture(sent)).body.status).toBe('processed');

	const entries = ['one', 'two'].map((client_capture_id) => ({ client_capture_id }));
	const report = await anna.ask('POST', '/api/v1/capture/outbox-report', { entries });
	expect(report.body).toEqual({ delivered_ids: ['one'] });
});

test.concurrent('a text can fail or take long', async () => {
	const anna = await somebody();
	const send = (text: string) =>
		anna
			.capture({ mode: 'text', client_capture_id: text, text })
			.then(({ body }) => body.backup_id);
	const [failing, slow] = await Promise.all([send('[fail] this'), send('[slow] that')]);
	expect(await anna.outcome(failing)).toEqual({ status: 'failed', atoms: [] });
	expect((await anna.ask('GET', `/api/v1/capture/backup/${slow}`)).body).toEqual({
		status: 'processing',
		result_atom_ids: null
	});
});

test.concurrent(
	'a recording can be played, and transcribed again',
	async () => {
		const anna = await somebody();
		const { body } = await anna.capture({ mode: 'voice', audio: recording() }, '/api/v1/capture');
		const atom = body.atoms[0]!;
		expect(atom).toMatchObject({ has_audio: true, capture_language: 'en' });
		const played = await anna.raw(`/api/v1/capture/atoms/${atom.id}/audio`);
		expect(played.headers.get('Content-Type')).toBe('audio/webm');
		expect((await played.blob()).size).toBe(90_000);
		const written = anna.add({ title: 'Typed' });
		expect((await anna.raw(`/api/v1/capture/atoms/${written.id}/audio`)).status).toBe(404);

		await anna.ask('POST', `/api/v1/atoms/${atom.id}/commit`, { action: { kind: 'start' } });
		const recover = `/api/v1/capture/recover/${atom.audio_backup_id}`;
		const recovered = await anna.ask('POST', recover, { language: 'de', force: true });
		expect(recovered.body).toMatchObject({
			success: true,
			atoms: [{ capture_language: 'de' }],
			superseded_atom_ids: body.atoms.map((earlier: Atom) => earlier.id),
			stale_reference_count: 1
		});
		const left = (await anna.ask('GET', '/api/v1/atoms')).body as Atom[];
		expect(left.map((one) => one.title)).toEqual([recovered.body.atoms[0].title, 'Typed']);
	},
	10_000
);

test.concurrent(
	'an allowed direction becomes a branch that gets done',
	async () => {
		const anna = await somebody();
		const path = `/api/v1/atoms/${anna.add({ title: 'Offer', atom_type: 'task' }).id}`;
		const { body: first } = await anna.ask('POST', `${path}/directions`, {});
		const more = { additional_context: 'for Bo' };
		const { body: refined } = await anna.ask('POST', `${path}/directions`, more);
		expect([first.refinement_round, refined.refinement_round]).toEqual([0, 1]);

		const allow = (id: string) =>
			anna.ask('POST', `${path}/directions/allow`, { direction_ids: [id] });
		expect((await allow('unknown')).status).toBe(422);
		const { body } = await allow(refined.directions[0].id);
		expect(body.branches).toMatchObject([{ direction_type: 'task', status: 'pending' }]);
		await vi.waitFor(
			async () =>
				expect((await anna.ask('GET', `${path}/branches`)).body).toMatchObject([
					{ status: 'completed', tasks_created: [{ title: 'Offer' }] }
				]),
			{ timeout: 7000, interval: 200 }
		);
	},
	10_000
);

test.concurrent('the guide streams a proposal, which can be accepted', async () => {
	const anna = await somebody();
	const atom = anna.add({ title: 'Offer' });
	const query = {
		message: 'Do it tomorrow',
		conversation_id: null,
		entity_type: 'atom',
		entity_id: atom.id
	};
	const stream = await anna.raw('/api/v1/guide/query-stream', {
		method: 'POST',
		headers: { 'Content-Type': 'application/json' },
		body: JSON.stringify(query)
	});
	const text = (await stream.text())
		.split('\n')
		.filter((line) => line.startsWith('data:'))
		.map((line) => JSON.parse(line.slice(5)).text)
		.join('');
	const [, shown, proposal] =
		/<conversational>(.*)<\/conversational><proposal>(.*)<\/proposal>/.exec(text)!;
	expect(JSON.parse(proposal!)).toMatchObject({ type: 'schedule', args: { when: 'tomorrow' } });

	const { body } = await anna.ask('POST', '/api/v1/guide/query', query);
	expect(body.message).toBe(shown);
	const accept = { conversation_id: body.conversation_id, signal_id: body.signal_id };
	const bo = await somebody();
	expect((await bo.ask('POST', '/api/v1/guide/commit', accept)).status).toBe(404);
	expect((await anna.ask('POST', '/api/v1/guide/commit', accept)).body.committed).toBe(true);
	expect((await anna.ask('GET', `/api/v1/atoms/${atom.id}`)).body.status).toBe('committed');
});

test('the list is bare without an offset, newest first, by status', async () => {
	const anna = await somebody();
	for (const day of ['02', '03', '01'])
		anna.add({ title: day, created_at: `2025-01-${day}T10:00:00Z` });
	anna.add({ title: 'done', status: 'completed' });
	const get = async (query: string) => (await anna.ask('GET', `/api/v1/atoms?${query}`)).body;
	const titles = (atoms: Atom[]) => atoms.map((atom) => atom.title);

	expect(titles(await get('status=captured,clarified'))).toEqual(['03', '02', '01']);
	expect(titles(await get('limit=2'))).toEqual(['done', '03']);
	const page = await get('status=captured&limit=2&offset=2');
	expect({ ...page, items: titles(page.items) }).toEqual({ items: ['01'], total: 3 });
});

test('committing, splitting and deleting change what is listed', async () => {
	const anna = await somebody();
	const waiting = async () =>
		(await anna.ask('GET', '/api/v1/atoms?status=captured')).body.map((atom: Atom) => atom.title);
	const atom = anna.add({ title: 'Offer' });
	const other = anna.add({ title: 'Notes', content: 'Call Bo. Write to Ida.' });
	const third = anna.add({ title: 'Nothing' });

	const commit = (kind: string) =>
		anna.ask('POST', `/api/v1/atoms/${atom.id}/commit`, {
			action: { kind, label: '', score: 1, args: {} }
		});
	await commit('start');
	expect((await anna.ask('GET', `/api/v1/atoms/${atom.id}`)).body).toMatchObject({
		status: 'committed',
		guide_outcome: { action: 'start' }
	});
	const split = { tags: ['q3'], archive_original: true };
	const { body } = await anna.ask('POST', `/api/v1/atoms/${other.id}/split`, split);
	expect(body.task_ids).toHaveLength(2);
	expect(await waiting()).toEqual(['Nothing']);
	await anna.ask('DELETE', `/api/v1/atoms/${third.id}`);
	expect(await waiting()).toEqual([]);
	expect((await anna.ask('GET', `/api/v1/atoms/${third.id}`)).status).toBe(404);
});

test('what belongs to somebody else is not found', async () => {
	const [anna, bo] = [await somebody(), await somebody()];
	const id = anna.add({ title: 'Secret' }).id;
	const sent = { mode: 'text', client_capture_id: 'x', text: 'Secret' };
	const { backup_id } = (await anna.capture(sent)).body;
	const requests: [string, string, object?][] = [
		['GET', `/api/v1/atoms/${id}`],
		['DELETE', `/api/v1/atoms/${id}`],
		['POST', `/api/v1/atoms/${id}/commit`, { action: { kind: 'archive' } }],
		['POST', `/api/v1/atoms/${id}/split`, {}],
		['POST', `/api/v1/atoms/${id}/directions`, {}],
		['GET', `/api/v1/atoms/${id}/branches`],
		['GET', `/api/v1/capture/atoms/${id}/audio`],
		['GET', `/api/v1/capture/backup/${backup_id}`],
		['POST', `/api/v1/capture/recover/${backup_id}`, { language: 'en' }],
		['POST', '/api/v1/guide/query', { message: 'Hi', entity_type: 'atom', entity_id: id }]
	];
	for (const request of requests)
		expect([request[1], (await bo.ask(...request)).status]).toEqual([request[1], 404]);
	expect((await anna.ask('GET', `/api/v1/atoms/${id}`)).body.status).toBe('captured');
});

test('what makes no sense is refused with a reason', async () => {
	const anna = await somebody();
	const id = anna.add({ title: 'Offer' }).id;
	const answers = await Promise.all([
		anna.capture({ mode: 'text', text: 'No id' }),
		anna.capture({ mode: 'text', client_capture_id: 'x', text: ' ' }),
		anna.capture({ mode: 'voice', client_capture_id: 'x', audio: 'no file' }),
		anna.capture({ mode: 'smell', client_capture_id: 'x' }),
		anna.ask('POST', `/api/v1/atoms/${id}/commit`, { action: 'start' }),
		anna.ask('POST', '/api/v1/guide/query', { message: ' ' }),
		anna.ask('GET', '/api/v1/atoms?limit=many')
	]);
	for (const answer of answers)
		expect(answer).toEqual({ status: 422, body: { detail: expect.any(String) } });
	const large = new Blob([new Uint8Array(11_000_000)]);
	const refused = await anna.capture({ mode: 'voice', client_capture_id: 'x', audio: large });
	expect(refused.status).toBe(413);
});

test('a new person finds atoms of every kind, and statistics that fit them', async () => {
	const anna = await freshPerson({ atoms: 100 } as object);
	const { body } = await anna.ask('GET', '/api/v1/atoms');
	const kinds = (field: keyof Atom) => new Set(body.map((atom: Atom) => atom[field])).size;
	expect([kinds('atom_type'), kinds('status')]).toEqual([6, 4]);
	expect(body.length).toBeGreaterThan(110);
	const { body: stats } = await anna.ask('GET', '/api/v1/user/stats');
	expect(stats.total_captures).toBe(stats.total_voice_captures + stats.total_text_captures);
	expect(stats.commit_rate).toBe(Math.round((stats.commit_count / stats.total_captures) * 100));
});

test.each([
	['none', [], 0, 0],
	['yesterday counts until today has one', [97, 98, 99], 3, 3],
	['a missed day ends it', [90, 91, 92, 95, 98], 0, 3],
	['several on a day count once', [100, 100, 99], 2, 2]
])('streak: %s', (_name, days, current_streak, longest_streak) => {
	expect(streaks(days, 100)).toEqual({ current_streak, longest_streak });
});

test.each([
	['todo buy milk', ['task: buy milk']],
	['Is the room free?', ['question: Is the room free?']],
	['We decided to wait.', ['decision: We decided to wait']],
	['Maybe a shorter form', ['idea: Maybe a shorter form']],
	['Look into the delays', ['research: Look into the delays']],
	['Long day', ['log: Long day']],
	[
		'Call Bo. He is back. Pay Ida\nIs it late?',
		['task: Call Bo', 'task: Pay Ida', 'question: Is it late?']
	],
	['Call A. Call B. Call C. Call D.', ['task: Call A', 'task: Call B', 'task: Call C']]
])('reads %j', (text, expected) => {
	expect(readThoughts(text).map((t) => `${t.atom_type}: ${t.title}`)).toEqual(expected);
});

test.concurrent(
	'a branch that asks something goes on when it is answered, and a cancelled one stays so',
	async () => {
		const anna = await somebody();
		const path = `/api/v1/atoms/${anna.add({ title: 'Move?', atom_type: 'question' }).id}`;
		const { directions } = (await anna.ask('POST', `${path}/directions`, {})).body;
		const direction_ids = directions.map((direction: { id: string }) => direction.id);
		const { branches } = (await anna.ask('POST', `${path}/directions/allow`, { direction_ids }))
			.body;
		const cancelled = await anna.ask('POST', `/api/v1/branches/${branches[0].id}/cancel`);
		expect(cancelled.body.status).toBe('cancelled');

		const statuses = async () =>
			(await anna.ask('GET', `${path}/branches`)).body.map((b: { status: string }) => b.status);
		const become = (...expected: string[]) =>
			vi.waitFor(async () => expect(await statuses()).toEqual(expected), {
				timeout: 6000,
				interval: 100
			});
		await become('cancelled', 'completed', 'awaiting_input');
		const talk = `/api/v1/branches/${branches[2].id}`;
		const answer = await anna.ask('POST', `${talk}/message`, { content: 'More light' });
		expect(answer.body.message.role).toBe('assistant');
		await become('cancelled', 'completed', 'completed');

		const said = (await anna.ask('GET', `${talk}/messages`)).body;
		expect(said.map((message: { role: string }) => message.role)).toEqual([
			'assistant',
			'user',
			'assistant',
			'assistant'
		]);
		const { events } = (await anna.ask('GET', `${path}/timeline`)).body;
		const count = (type: string) => events.filter((e: { type: string }) => e.type === type).length;
		expect([events[0].type, count('branch_created'), count('branch_completed')]).toEqual([
			'created',
			3,
			2
		]);
		const bo = await somebody();
		for (const address of [`${talk}/messages`, `${path}/timeline`])
			expect((await bo.ask('GET', address)).status).toBe(404);
	},
	15_000
);

test('a paused atom is off the list until its day', async () => {
	const anna = await somebody();
	const path = `/api/v1/atoms/${anna.add({ title: 'Phone' }).id}`;
	const day = (ahead: number) => new Date(Date.now() + ahead * 24 * 3600_000).toISOString();
	const pause = (until: string) =>
		anna.ask('POST', `${path}/pause`, { until, reason: 'It isn’t there yet' });
	const listed = async () => (await anna.ask('GET', '/api/v1/atoms')).body.length;

	const until = `${day(3).slice(0, 10)}T00:00:00.000Z`;
	await pause(until);
	expect(await listed()).toBe(0);
	expect((await anna.ask('GET', path)).body.paused_until).toBe(until);
	await anna.ask('POST', `${path}/unpause`);
	expect(await listed()).toBe(1);
	await pause(day(-1));
	expect(await listed()).toBe(1);
	expect((await anna.ask('GET', path)).body.paused_until).toBe(null);
});
