import { expect, test, vi } from 'vitest';
import { OnlineMeeting } from './online-meeting.svelte.ts';

/** The first room is refused. */
function setUp() {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	const create = vi.fn(async (name: string) => ({ id: create.mock.calls.length, name }));
	const openRoom = vi.fn(async (_id: number): Promise<unknown> => ({}));
	openRoom.mockRejectedValueOnce(new Error('No room is free'));
	const meeting = new OnlineMeeting(create, openRoom);
	return { meeting, create, openRoom };
}

test('a refused room is asked for again, for the same meeting', async () => {
	const { meeting, create, openRoom } = setUp();

	await meeting.create({});
	expect([meeting.error, create.mock.calls.length]).toEqual(['Please enter a meeting name', 0]);
	meeting.name = ' Weekly ';
	await Promise.all([meeting.create({}), meeting.create({})]);
	expect([meeting.error, meeting.ready]).toEqual(['No room is free', undefined]);
	await meeting.create({});
	expect(meeting.ready).toEqual({ id: 1, name: 'Weekly' });
	expect([create.mock.calls.length, openRoom.mock.calls]).toEqual([1, [[1], [1]]]);
});

test('a team that is chosen after a refusal gets a meeting of its own', async () => {
	const { meeting, create } = setUp();
	meeting.name = 'Weekly';
	await meeting.create({});
	await meeting.create({ team_id: '4' });
	expect([meeting.ready?.id, create.mock.lastCall]).toEqual([2, ['Weekly', { team_id: '4' }]]);
});
