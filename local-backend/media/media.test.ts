// @vitest-environment node
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { backend } from '../app.ts';
import { freshPerson, signIn } from '../test-person.ts';

type Asker = Awaited<ReturnType<typeof freshPerson>>;

const sample = (name: string) => readFileSync(join(import.meta.dirname, 'samples', name));

/** Every state that a recording goes through, until it is done or has failed. */
async function follow(person: Asker, key: string | number) {
	const seen: string[] = [];
	for (;;) {
		const [media, meeting] = await Promise.all([
			person.ask('GET', `/api/v1/media/${key}/status`),
			person.ask('GET', `/api/v1/meetings/${key}`)
		]);
		expect(meeting.body.media.status).toBe(meeting.body.status);
		const { status } = media.body;
		const stage = Object.keys(media.body).filter(
			(name) => /^is_(\w+ing\b|generating)/.test(name) && media.body[name]
		);
		const state = [status, ...stage].join(' ');
		if (seen.at(-1) !== state) seen.push(state);
		if (status === 'completed' || status === 'failed')
			return { seen, media: media.body, meeting: meeting.body };
		await new Promise((resolve) => setTimeout(resolve, 150));
	}
}

async function upload(person: Asker, name: string, bytes: Buffer<ArrayBuffer>, fields = {}) {
	const form = new FormData();
	form.append('file', new File([bytes], name, { type: name.endsWith('.txt') ? 'text/plain' : '' }));
	for (const [field, value] of Object.entries(fields)) form.append(field, String(value));
	const { token } = await signIn(person.username, person.password);
	const headers = { Authorization: `Bearer ${token}` };
	const answer = await backend.request('/api/v1/media/upload', {
		method: 'POST',
		headers,
		body: form
	});
	return { status: answer.status, body: await answer.json() };
}

describe.concurrent('work on what arrives', () => {
	test('a failed recording is worked on again, stage by stage', async ({ expect }) => {
		const person = await freshPerson();
		const { body } = await person.ask('GET', '/api/v1/meetings');
		const { id } = body.find(({ status }: { status: string }) => status === 'failed');
		const config = { template_id: 'gold_standard' };
		const again = { force: true, processing_config: config };
		await person.ask('POST', `/api/v1/media/${id}/reprocess`, again);
		// Whoever is impatient doesn't have the work done twice
		await person.ask('POST', `/api/v1/media/${id}/reprocess`, again);
		expect((await person.ask('GET', `/api/v1/meetings/${id}`)).body.status).toBe('processing');
		const language = { language: 'de', force: true };
		expect((await person.ask('POST', `/api/v1/media/${id}/retranscribe`, language)).status).toBe(
			409
		);
		const { seen, media, meeting } = await follow(person, id);
		expect(seen).toEqual([
			'processing is_transcribing',
			'processing is_summarizing',
			'processing is_generating_action_items',
			'processing',
			'completed'
		]);
		expect(media.template_name).toBe('Gold Standard Meeting');
		expect(meeting).toMatchObject({
			error: null,
			meeting_minutes: expect.stringContaining('Decided')
		});
	}, 15_000);

	const notes = Buffer.from('We met at noon.\n\ntodo: call the bakery\nWrite to anna@x.test soon');
	test.each([
		[
			'a recording is measured',
			'weekly_sync.final.mp4',
			sample('screen.mp4'),
			{},
			{
				status: 'completed',
				name: 'Weekly sync final',
				media: { duration: 10, media_type: 'video' }
			}
		],
		[
			'sound alone has no pictures',
			'call.webm',
			sample('mixed.mp4'),
			{ title: 'Call' },
			{ name: 'Call', media: { media_type: 'audio', detected_language: 'en' } }
		],
		['a name can fail', 'fail.mp4', sample('screen.mp4'), {}, { status: 'failed', error: /fail/ }],
		['notes have no recording', 'notes.txt', notes, {}, { media: { playback: { ready: false } } }],
		[
			'a link is kept, not fetched',
			'link.txt',
			notes,
			{ source_type: 'youtube' },
			{ status: 'completed', media: { playback: { ready: false } } }
		]
	])(
		'%s',
		async (_what, name, bytes, fields, expected) => {
			const person = await freshPerson();
			const { status, body } = await upload(person, name, bytes, fields);
			expect(status).toBe(201);
			const { meeting } = await follow(person, body.uuid);
			const { error, ...others } = expected as { error?: RegExp };
			expect(meeting).toMatchObject(others);
			if (error) expect(meeting.error).toMatch(error);
			if (name !== 'notes.txt') return;
			const points = await person.ask('GET', `/api/v1/meetings/${meeting.id}/action-items`);
			expect(points.body.items).toMatchObject([
				{ description: 'Call the bakery' },
				{ description: 'Write to anna@x.test soon' }
			]);
		},
		15_000
	);
});

describe('a file in parts', () => {
	const bytes = sample('screen.mp4');

	async function sender() {
		const person = await freshPerson();
		const { token } = await signIn(person.username, person.password);
		const send = async (query: object, first: number, last: number, part = bytes) => {
			const answer = await backend.request(
				`/api/v1/media/upload-chunked?${new URLSearchParams({ ...query })}`,
				{
					method: 'PUT',
					headers: {
						Authorization: `Bearer ${token}`,
						'Content-Range': `bytes ${first}-${last}/${bytes.length}`
					},
					body: part.subarray(first, last + 1)
				}
			);
			const text = await answer.text();
			return { status: answer.status, headers: answer.headers, body: text && JSON.parse(text) };
		};
		const meetings = async () => (await person.ask('GET', '/api/v1/meetings')).body.length;
		return { person, send, meetings };
	}

	const end = bytes.length - 1;

	test('arrives whole, though parts come twice or broken', async () => {
		const { person, send, meetings } = await sender();
		const before = await meetings();
		const query = { filename: '17_talk.mp4', title: 'Talk', meeting_type: 'private' };
		expect((await send(query, 10_000, 19_999)).status).toBe(416);
		const taken = await send(query, 0, 9999, Buffer.alloc(10_000));
		expect(taken.status).toBe(308);
		expect(taken.headers.has('Location')).toBe(false);
		expect((await send(query, 0, 9999)).status).toBe(308);
		expect((await send(query, 10_000, 19_999, bytes.subarray(0, 15_000))).status).toBe(400);
		expect((await send(query, 10_000, 19_999)).status).toBe(308);
		const { status, body } = await send(query, 20_000, end);
		expect(status).toBe(200);
		// The answer got lost
		expect((await send(query, 20_000, end)).body).toEqual(body);
		expect(await meetings()).toBe(before + 1);

		const { media } = (await person.ask('GET', `/api/v1/meetings/${body.meeting_id}`)).body;
		const kept = await backend.request(media.media_url);
		expect(Buffer.from(await kept.arrayBuffer()).equals(bytes)).toBe(true);
	});

	test('brings along what was chosen for it', async () => {
		const { person, send } = await sender();
		const [{ id: team_id }] = (await person.ask('GET', '/api/v1/teams')).body;
		const [contact] = (await person.ask('GET', '/api/v1/contacts')).body;
		const { body } = await send(
			{
				filename: '17_Dispatch.mp4',
				template_id: 'basic',
				meeting_type: 'team',
				team_id,
				attendee_contact_ids: JSON.stringify([contact.id, 999_999]),
				labels: '["weekly"]',
				meeting_tags: '{"client":["acme"]}',
				tags: '{"client":["acme"],"labels":["old"]}'
			},
			0,
			end
		);
		const { body: timeline } = await person.ask('GET', '/api/v1/meetings/timeline?search=dispatch');
		expect(timeline.meetings).toMatchObject([
			{ id: body.meeting_id, team_id, tags: { client: ['acme'], labels: ['weekly'] } }
		]);
		const { body: meeting } = await person.ask('GET', `/api/v1/meetings/${body.uuid}`);
		expect(meeting.attendees.map(({ id }: { id: number }) => id)).toEqual([contact.id]);
	});

	test('is refused at once when it could not be filed', async () => {
		const { send } = await sender();
		expect((await send({ filename: 'a', team_id: 999_999 }, 0, 99)).status).toBe(404);
		expect((await send({ filename: 'a', tags: 'x' }, 0, 99)).status).toBe(422);
	});
});

test('a confidential template keeps out who was named', async () => {
	const person = await freshPerson();
	const text = 'Jonas, ask Maja at maja@holm.test or +45 20 30 40 50 about it.';
	const fields = { template_id: 'confidential' };
	const { body } = await upload(person, 'talk.txt', Buffer.from(text), fields);
	await follow(person, body.uuid);
	const transcript = await person.ask('GET', `/api/v1/meetings/${body.meeting_id}/transcript`);
	expect(transcript.body).toMatchObject([
		{ text: '[name], ask [name] at [address] or [number] about it.' }
	]);
}, 15_000);

test('players get in by an address that stays, for as long as its person may see the meeting', async () => {
	const owner = await freshPerson();
	const guest = await freshPerson();
	const contact = { name: 'Zoe', email: guest.email };
	const { body: zoe } = await owner.ask('POST', '/api/v1/contacts', contact);
	const { body: list } = await owner.ask('GET', '/api/v1/meetings');
	const { id } = list.find(({ name }: { name: string }) => name.includes('kickoff'));
	const meeting = `/api/v1/meetings/${id}`;
	const invite = (ids: number[]) => owner.ask('PUT', meeting, { attendee_contact_ids: ids });
	await invite([zoe.id]);

	const url = async () => (await guest.ask('GET', `${meeting}/playback`)).body.url as string;
	const playlist = await url();
	expect(await url()).toBe(playlist);
	const text = await (await backend.request(playlist)).text();
	expect(text.match(/#EXTINF/g)).toHaveLength(30);
	const address = new URL(text.split('\n').at(-3)!, `http://localhost${playlist}`);
	const [, size, at] = /BYTERANGE:(\d+)@(\d+)\n.*\n#EXT-X-ENDLIST/.exec(text)!.map(Number);
	const headers = { Range: `bytes=${at}-${at! + size! - 1}` };
	expect((await backend.request(address.pathname, { headers })).status).toBe(403);
	const segment = await backend.request(address.pathname + new URL(playlist, address).search, {
		headers
	});
	expect(segment.status).toBe(206);
	expect(Buffer.from(await segment.arrayBuffer()).toString('latin1', 4, 8)).toBe('moof');

	await invite([]);
	expect((await backend.request(playlist)).status).toBe(403);
});
