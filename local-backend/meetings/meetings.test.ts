// @vitest-environment node
import { describe, expect, test } from 'vitest';
import { backend } from '../app.ts';
import { ask, freshPerson, signIn } from '../test-person.ts';
import { samplePassword } from '../world.ts';

type Asker = Awaited<ReturnType<typeof freshPerson>>;
type Listed = { id: number; name: string };

async function meetingOf(person: Asker, name: string) {
	const { body } = await person.ask('GET', '/api/v1/meetings');
	const { id } = body.find((meeting: Listed) => meeting.name.includes(name));
	return `/api/v1/meetings/${id}`;
}

async function colleagueOf({ colleagues }: Asker): Promise<Asker> {
	const [colleague] = colleagues;
	const { token } = await signIn(colleague!.username, samplePassword);
	return {
		...colleague!,
		ask: (method: string, path: string, body?: unknown) => ask(method, path, body, token)
	} as Asker;
}

/** A team's meeting with an attendee from elsewhere, and everybody's view of it. */
async function shared() {
	const owner = await freshPerson();
	const [teammate, attendee, stranger] = [
		await colleagueOf(owner),
		await freshPerson(),
		await freshPerson()
	];
	const contact = { name: 'Zoe', email: attendee.email };
	const { body } = await owner.ask('POST', '/api/v1/contacts', contact);
	const meeting = await meetingOf(owner, 'kickoff');
	await owner.ask('PUT', meeting, { attendee_contact_ids: [body.id] });
	return { owner, teammate, attendee, stranger, meeting };
}

test('what somebody may do with a meeting follows from how they came to it', async () => {
	const { owner, teammate, attendee, stranger, meeting } = await shared();
	const { body } = await owner.ask('GET', meeting);
	const media = `/api/v1/media/${body.media.id}`;
	const everybody = [200, 200, 200, 404];
	const ownersAlone = [200, 403, 403, 404];
	const rights: [string, string, unknown, number[]][] = [
		['GET', meeting, undefined, everybody],
		['GET', `${meeting}/transcript`, undefined, everybody],
		['GET', `${meeting}/playback`, undefined, everybody],
		['GET', `${meeting}/derived`, undefined, everybody],
		['GET', `${media}/status`, undefined, everybody],
		['PATCH', `${meeting}/summary`, { summary: 'x' }, everybody],
		['PATCH', `${meeting}/transcript/segments/1`, { text: 'x' }, everybody],
		['PUT', `${meeting}/hidden`, undefined, [204, 204, 204, 404]],
		['PUT', meeting, { name: 'x' }, ownersAlone],
		['PUT', `${meeting}/quality-review-permission`, { allowed: true }, ownersAlone],
		[
			'PATCH',
			`${meeting}/transcript/speakers`,
			{ speaker: 'SPEAKER_00', display_name: 'x' },
			ownersAlone
		],
		['POST', `${media}/retranscribe`, { language: 'de' }, ownersAlone],
		['DELETE', meeting, undefined, [204, 403, 403, 404]]
	];
	for (const [method, path, sent, expected] of rights) {
		const statuses = [];
		// The owner comes last, who may leave nothing to see
		for (const person of [stranger, attendee, teammate, owner])
			statuses.unshift((await person.ask(method, path, sent)).status);
		expect([method, path, statuses]).toEqual([method, path, expected]);
	}
	expect((await owner.ask('GET', meeting)).status).toBe(404);
});

test('hiding is each person’s own, and a change keeps what it doesn’t name', async () => {
	const { owner, teammate, meeting } = await shared();
	const listed = async (person: Asker, list = '') =>
		(await person.ask('GET', `/api/v1/meetings${list}`)).body.map(({ name }: Listed) => name);
	await teammate.ask('PUT', `${meeting}/hidden`);
	expect(await listed(teammate)).not.toContain('Website relaunch kickoff');
	expect(await listed(teammate, '/hidden')).toEqual(['Website relaunch kickoff']);
	await owner.ask('PUT', meeting, { name: 'Relaunch' });
	expect(await listed(owner)).toContain('Relaunch');
	await teammate.ask('DELETE', `${meeting}/hidden`);
	expect(await listed(teammate)).toContain('Relaunch');
	expect((await owner.ask('GET', meeting)).body).toMatchObject({
		description: expect.stringContaining('Scope'),
		attendees: [{ name: 'Zoe', shares: true }],
		team_id: expect.any(Number)
	});
});

test('a meeting is found by its number, its room, and the number and public id of its media', async () => {
	const person = await freshPerson();
	const { body: meeting } = await person.ask('GET', await meetingOf(person, 'kickoff'));
	const { body: media } = await person.ask('GET', `/api/v1/media/${meeting.media.id}/status`);
	expect(media.meeting_id).toBe(meeting.id);
	for (const key of [meeting.id, `meeting-${meeting.id}`, meeting.media.id, media.uuid])
		expect((await person.ask('GET', `/api/v1/meetings/${key}`)).body.id).toBe(meeting.id);
});

test('a summary is kept as markdown and read as HTML', async () => {
	const person = await freshPerson();
	const meeting = await meetingOf(person, 'kickoff');
	await person.ask('PATCH', `${meeting}/summary`, { summary: 'We **agreed**.' });
	expect((await person.ask('GET', `${meeting}/summary/raw`)).body.markdown).toBe('We **agreed**.');
	expect((await person.ask('GET', meeting)).body.summary).toBe(
		'<p>We <strong>agreed</strong>.</p>\n'
	);
});

test('an action point becomes one task', async () => {
	const person = await freshPerson();
	const meeting = await meetingOf(person, 'kickoff');
	const points = `${meeting}/action-items`;
	const segment = { segment_id: 3, description: ' Send the offer ', state: 'pending' };
	const { body: point } = await person.ask('POST', `${points}/manual`, segment);
	const task = () => person.ask('POST', `${points}/${point.id}/task`, {});
	const { body: made } = await task();
	expect((await task()).body).toEqual({ status: 'exists', task_id: made.task_id });
	const { body: led } = await person.ask('GET', `${meeting}/derived`);
	expect(led.tasks).toContainEqual({
		id: made.task_id,
		title: 'Send the offer',
		agent_started: false
	});
	// A deleted task can be made again
	await person.ask('DELETE', `/api/v1/tasks/${made.task_id}`);
	expect((await task()).body.status).toBe('created');
});

test('an accepted proposal becomes a task, once', async () => {
	const person = await freshPerson();
	const meeting = await meetingOf(person, 'kickoff');
	const { body } = await person.ask('GET', `${meeting}/insights`);
	const [first, second] = body.impact_proposals;
	const review = (id: number, sent: object) =>
		person.ask('PATCH', `${meeting}/impact-proposals/${id}`, sent);
	const edit = { action: 'edit', state: 'edited', edited_patch: { detail: 'Show a cake' } };
	expect((await review(first.id, edit)).body.state).toBe('edited');
	expect((await review(first.id, { state: 'accepted' })).status).toBe(409);
	await review(second.id, { action: 'reject', state: 'rejected' });
	const { body: led } = await person.ask('GET', `${meeting}/derived`);
	const titles = led.tasks.map(({ title }: { title: string }) => title);
	expect(titles).toContain('Show a cake');
	expect(titles).not.toContain(second.title);
});

describe('the timeline', () => {
	type Item = Listed & { date: string };
	const page = async (person: Asker, query = '') =>
		(await person.ask('GET', `/api/v1/meetings/timeline?${query}`)).body;

	test('its pages hold each meeting once, newest first', async () => {
		const person = await freshPerson();
		const items: Item[] = [];
		for (let cursor = ''; cursor !== null;) {
			const next = await page(person, `limit=7${cursor && `&cursor=${cursor}`}`);
			items.push(...next.meetings);
			cursor = next.next_cursor;
			// What is new meanwhile moves nothing
			if (items.length === 7)
				await person.ask('POST', '/api/v1/meetings', { name: 'New', status: 'awaiting_recording' });
		}
		expect(new Set(items.map(({ id }) => id)).size).toBe(items.length);
		expect(items.length).toBeGreaterThan(20);
		const dates = items.map(({ date }) => date);
		expect(dates).toEqual(dates.toSorted().reverse());
	});

	const day = (daysAgo: number) =>
		new Date(Date.now() - daysAgo * 24 * 3600_000).toLocaleDateString('sv');
	test.each([
		['search=jonas+KICKOFF', ['Website relaunch kickoff']],
		['search=nobody', []],
		[
			`tags=${JSON.stringify({ client: ['weber print', 'holm coffee'], topic: ['menus', 'x'] })}`,
			['Paper samples with Weber Print']
		],
		['unread_only=true&search=review', ['Review of the menu page', 'Review of the first sketches']],
		[`date_from=${day(6)}&date_to=${day(6)}`, ['Budget until spring']]
	])('finds with %s', async (query, names) => {
		const { meetings } = await page(await freshPerson({ timezone: 'UTC' }), query);
		expect(meetings.map(({ name }: Listed) => name)).toEqual(names);
	});

	test('read marks belong to each person', async () => {
		const { owner, teammate, meeting } = await shared();
		const before = (await page(owner)).unread_count;
		const isUnread = async () => (await teammate.ask('GET', meeting)).body.is_unread;
		expect(await isUnread()).toBe(true);
		await teammate.ask('PATCH', `${meeting}/mark-read`);
		expect(await isUnread()).toBe(false);
		expect((await page(owner)).unread_count).toBe(before);
	});
});

test('a rerun is followed to its end, by whoever is signed in', async () => {
	const person = await freshPerson();
	const meeting = await meetingOf(person, 'kickoff');
	const edited = await person.ask('PATCH', `${meeting}/summary`, { summary: 'Mine' });
	expect(edited.status).toBe(200);
	const artifacts = ['summary', 'action_points'];
	const { body } = await person.ask('POST', `${meeting}/artifacts/rerun`, { artifacts });
	const stream = (cookie = '') =>
		backend.request(`/api/v1/documents/${body.document_id}/stream`, { headers: { cookie } });
	expect((await stream()).status).toBe(401);

	const form = new URLSearchParams({ username: person.username, password: person.password });
	const login = await backend.request('/api/v1/auth/login', { method: 'POST', body: form });
	const cookie = login.headers.getSetCookie().find((one) => one.startsWith('stream_token='))!;
	expect(cookie).toContain('Path=/api/v1/documents');
	const began = Date.now();
	const text = await (await stream(cookie.split(';')[0])).text();
	expect([...text.matchAll(/"(?:state|step)":"(\w+)"/g)].map(([, word]) => word)).toEqual([
		'processing',
		'summarization',
		'processing',
		'action_points',
		'completed'
	]);
	// Longer than the work takes, or the browser would connect again
	expect(Date.now() - began).toBeGreaterThan(5000);
	expect((await person.ask('GET', meeting)).body.summary).toContain('<h2>Overview</h2>');
}, 15_000);
