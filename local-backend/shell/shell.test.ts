// @vitest-environment node
import { expect, test } from 'vitest';
import { freshPerson } from '../test-person.ts';

test('feedback reaches the admins alone, who resolve it and tell the reporter', async () => {
	const reporter = await freshPerson();
	const admin = await freshPerson({ is_superuser: true });
	const queue = '/api/v1/feedback/admin';
	const { body: before } = await admin.ask('GET', `${queue}/counts`);

	const report = { kind: 'issue', message: ' The list jumps ', page_path: '/tasks' };
	const { body: filed } = await reporter.ask('POST', '/api/v1/feedback', report);
	for (const wrong of [{ message: '  ' }, { message: 'x'.repeat(4001) }, { kind: 'praise' }])
		expect((await reporter.ask('POST', '/api/v1/feedback', { ...report, ...wrong })).status).toBe(
			422
		);

	const one = `${queue}/${filed.id}`;
	expect((await reporter.ask('GET', queue)).status).toBe(403);
	expect((await reporter.ask('GET', `${queue}/counts`)).status).toBe(403);
	expect((await reporter.ask('PATCH', one, { status: 'resolved' })).status).toBe(403);

	const open = async () =>
		(await admin.ask('GET', `${queue}?open_only=true&kind=issue`)).body.feedback;
	expect((await open())[0]).toMatchObject({
		id: filed.id,
		message: 'The list jumps',
		status: 'new',
		reporter: { email: reporter.email }
	});
	expect((await admin.ask('PATCH', one, { status: 'forgotten' })).status).toBe(422);
	const resolution = { status: 'resolved', resolution_note: 'Reload the page', notify: true };
	await admin.ask('PATCH', one, resolution);
	await admin.ask('PATCH', one, { admin_notes: 'Seen twice' });

	expect(await open()).not.toContainEqual(expect.objectContaining({ id: filed.id }));
	expect((await admin.ask('GET', `${queue}?status=resolved`)).body.feedback[0]).toMatchObject({
		resolution_note: 'Reload the page',
		admin_notes: 'Seen twice'
	});
	expect((await admin.ask('GET', `${queue}/counts`)).body).toEqual({
		...before,
		total: before.total + 1
	});
	const { body: mails } = await reporter.ask('GET', `/local/mail?to=${reporter.email}`);
	expect(mails).toMatchObject([{ text: 'Reload the page' }]);
});

test('opening a push reads its notification, dismissing it does not, and only one’s own', async () => {
	const [person, other] = [await freshPerson(), await freshPerson()];
	const list = async () => (await person.ask('GET', '/api/v1/notifications')).body;
	const [{ id, time }] = await list();
	expect(time).toBe('Just now');
	const signal = { action: 'opened', notification_id: id };
	const path = '/api/v1/notifications/response';

	expect((await other.ask('POST', path, signal)).status).toBe(404);
	await person.ask('POST', path, { ...signal, action: 'dismissed' });
	expect((await list())[0].read).toBe(false);
	await person.ask('POST', path, signal);
	expect((await list())[0].read).toBe(true);
});

test('search finds words anywhere, titles first, in one’s own records', async () => {
	const person = await freshPerson();
	const find = async (query: string) =>
		(await person.ask('GET', `/api/v1/search/?${query}`)).body as {
			results: { title: string; type: string }[];
			total_results: number;
		};
	const titles = async (query: string) => (await find(query)).results.map((r) => r.title);

	expect(await titles('q=RELAUNCH')).toEqual(['Website relaunch kickoff', 'Maja Holm']);
	expect(await titles('q=website+milestones')).toEqual(['Website relaunch kickoff']);
	expect(await titles('q=relaunch+nowhere')).toEqual([]);
	expect(await titles('type_filter=meeting&limit=2')).toEqual(['Weekly check-in', 'Recorded call']);
	const cut = await find('type_filter=contact&limit=2');
	expect([cut.results.length, cut.total_results]).toEqual([2, 5]);
	const suggest = async (q: string) =>
		(await person.ask('GET', `/api/v1/search/suggest/?q=${q}`)).body;
	expect((await suggest('re'))[0]).toBe('Recorded call');
	expect(await suggest('relaun')).toEqual(['Website relaunch kickoff']);
	expect(await suggest('launch')).toEqual([]);
});

test('naming a recorded call shares it with that contact’s account', async () => {
	const [owner, friend] = [await freshPerson(), await freshPerson()];
	const { body: found } = await owner.ask('GET', '/api/v1/search?q=recorded');
	const path = `/api/v1/meetings/${found.results[0].id.replace('meeting_', '')}/call-identity`;
	const { body: contacts } = await owner.ask('GET', '/api/v1/contacts?limit=20&q=anna');
	expect(contacts).toMatchObject([{ name: 'Anna Berg', linked_user_id: expect.any(Number) }]);
	const { body: friends } = await friend.ask('GET', '/api/v1/contacts');
	const { body: teams } = await friend.ask('GET', '/api/v1/teams/');

	expect((await friend.ask('GET', path)).status).toBe(404);
	for (const wrong of [
		{ contact_id: friends[0].id },
		{ team_id: teams[0].id },
		{ name: ' ' },
		{ name: 'Anna', contact_id: contacts[0].id }
	])
		expect((await owner.ask('POST', path, wrong)).status).toBe(422);

	const named = await owner.ask('POST', path, { name: 'Lars Vik', create_contact: true });
	expect(named.body).toMatchObject({ display_name: 'Lars Vik', shared_user_id: null });
	expect((await owner.ask('GET', '/api/v1/contacts')).body[0].name).toBe('Lars Vik');

	const shared = await owner.ask('POST', path, { contact_id: contacts[0].id });
	expect(shared.body).toMatchObject({
		contact_name: 'Anna Berg',
		shared_user_id: contacts[0].linked_user_id
	});
});
