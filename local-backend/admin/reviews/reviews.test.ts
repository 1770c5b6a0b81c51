// @vitest-environment node
import { expect, test } from 'vitest';
import { backend } from '../../app.ts';
import { freshPerson } from '../../test-person.ts';

const base = '/api/v1/admin/quality-reviews';
type Listed = { meeting_id: number; title: string; status: string };

async function team() {
	const owner = await freshPerson();
	const { organizations } = owner;
	const [admin, reviewer, stranger] = [
		await freshPerson({ organizations, review_role: 'admin' }),
		await freshPerson({ organizations, review_role: 'reviewer' }),
		await freshPerson({ review_role: 'admin' })
	];
	const { body } = await owner.ask('GET', '/api/v1/meetings');
	const { id } = body.find(({ name }: { name: string }) => name === 'Recorded call');
	return { owner, admin, reviewer, stranger, id: id as number };
}

test('a meeting opens to its reviewers only while the owner allows it, its sound included', async () => {
	const { owner, admin, reviewer, stranger, id } = await team();
	const review = `${base}/${id}`;
	const allow = (allowed: boolean) =>
		owner.ask('PUT', `/api/v1/meetings/${id}/quality-review-permission`, { allowed });
	const statuses = async () => {
		const people = [owner, admin, reviewer, stranger];
		return Promise.all(people.map(async ({ ask }) => (await ask('GET', review)).status));
	};
	expect(await statuses()).toEqual([403, 403, 403, 403]);
	await allow(true);
	expect(await statuses()).toEqual([403, 200, 403, 403]);

	const assignment = { meeting_id: id, reviewer_user_id: reviewer.id };
	expect((await reviewer.ask('POST', `${base}/assignments`, assignment)).status).toBe(403);
	expect((await stranger.ask('POST', `${base}/assignments`, assignment)).status).toBe(403);
	expect((await admin.ask('POST', `${base}/assignments`, assignment)).status).toBe(201);
	expect((await admin.ask('POST', `${base}/assignments`, assignment)).status).toBe(409);
	expect(await statuses()).toEqual([403, 200, 200, 403]);

	const { media } = (await reviewer.ask('GET', review)).body;
	const listen = async () => (await backend.request(media.playback_url)).status;
	const tracks = media.playback_url.replace('/recording?', '/tracks/1?');
	expect(await listen()).toBe(200);
	expect((await backend.request(tracks)).status).toBe(403);
	expect((await reviewer.ask('GET', `/api/v1/meetings/${id}`)).status).toBe(404);
	await allow(false);
	expect([await listen(), ...(await statuses())]).toEqual([403, 403, 403, 403, 403]);
});

test('corrections follow each other, and the meeting keeps its own words', async () => {
	const admin = await freshPerson({ review_role: 'admin' });
	const queue = async (status = '') =>
		(await admin.ask('GET', `${base}/queue?status=${status}`)).body.items as Listed[];
	expect(new Set((await queue()).map(({ status }) => status)).size).toBe(5);
	const { meeting_id } = (await queue('in_review'))[0]!;
	const review = `${base}/${meeting_id}`;
	const read = async () => (await admin.ask('GET', review)).body;
	const before = await read();
	const words = async () =>
		(await admin.ask('GET', `/api/v1/meetings/${meeting_id}/transcript`)).body;
	const original = await words();

	let revision = before.draft_revision;
	const send = async (fields: object) => {
		const answer = await admin.ask('POST', `${review}/draft/operations`, { revision, ...fields });
		if (answer.status === 200) revision++;
		return answer.status;
	};
	const times = { start_time: 5, end_time: 6 };
	const added = { operation: 'insert', text: 'Yes.', speaker: 'Bo', ...times };
	expect(await send({ operation: 'update', row_id: '1', text: 'Three.' })).toBe(200);
	expect(await send({ ...added, after_row_id: '1' })).toBe(200);
	expect(await send({ operation: 'delete', row_id: '2' })).toBe(200);
	expect(await send({ operation: 'timing', row_id: '3', start_time: 9, end_time: 8 })).toBe(422);
	expect(await send({ operation: 'update', row_id: '1', text: 'x', revision: 0 })).toBe(409);
	expect((await read()).segments.slice(0, 3)).toMatchObject([
		{ row_id: '1', text: 'Three.', original_text: before.segments[0].original_text },
		{ text: 'Yes.', original_text: '' },
		{ row_id: '2', text: '', original_text: before.segments[1].original_text }
	]);
	expect(await words()).toEqual(original);

	expect((await admin.ask('POST', `${review}/finalize`, { activate: true })).status).toBe(422);
	expect((await admin.ask('POST', `${review}/finalize`, { activate: false })).status).toBe(200);
	expect(await send({ operation: 'delete', row_id: '1' })).toBe(409);
});
