import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { json, tokenFor } from '../../testing.ts';
import type { Task } from '../task.ts';
import { workService } from './work-service.ts';

const request = vi.fn<typeof fetch>();
/** What the backend answers by method and path; anything else is refused. */
let answers: Record<string, unknown>;

beforeEach(() => {
	vi.useFakeTimers({ toFake: ['Date'], now: new Date('2025-06-10T12:00:00Z') });
	vi.stubGlobal('fetch', request);
	request.mockReset();
	request.mockImplementation(async (address, options) => {
		const name = `${options?.method ?? 'GET'} ${address}`;
		const answer = answers[name];
		const body = Array.isArray(answer) && name.startsWith('PATCH') ? answer.shift() : answer;
		return body === undefined ? json({ detail: `No ${name}` }, 404) : json(body);
	});
	localStorage.clear();
	authStore.signIn({ access_token: tokenFor('1') });
});

afterEach(() => vi.useRealTimers());

const dashboard = 'GET /api/v1/tasks/dashboard?include_all=true';
const task = (id: number, details: Partial<Task> = {}): Task => ({
	id,
	title: `Task ${id}`,
	completed: false,
	created_at: '2025-06-01T00:00:00Z',
	updated_at: '2025-06-09T00:00:00Z',
	user_id: 1,
	...details
});
const tasks = (count: number) => Array.from({ length: count }, (_, index) => task(index + 1));
const ids = (cards: { id: string }[]) => cards.map(({ id }) => Number(id));

test('a day’s batch only shrinks, until somebody adds to it or the day is over', async () => {
	const others = [task(20, { user_id: 2 }), task(21, { staleness: 'dormant' })];
	answers = { [dashboard]: { all_tasks: [...others, ...tasks(12)] } };
	expect(await workService.newSinceFreeze()).toEqual({ count: 0, since: '', summary: '' });
	expect(request).not.toHaveBeenCalled();
	expect(ids(await workService.now())).toEqual([1, 2, 3, 4, 5, 6, 7]);
	expect(await workService.newSinceFreeze()).toMatchObject({
		count: 5,
		summary: 'Task 8 and 4 others'
	});

	answers[dashboard] = { all_tasks: [...tasks(12).slice(2), task(13, { priority: 'high' })] };
	expect(ids(await workService.now())).toEqual([3, 4, 5, 6, 7]);
	expect(ids(await workService.adoptNewArrivals())).toEqual([13, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12]);
	expect(await workService.now()).toHaveLength(11);

	vi.setSystemTime('2025-06-11T00:00:01Z');
	expect(ids(await workService.now())).toEqual([13, 3, 4, 5, 6, 7, 8]);
});

test('a batch that arrives after another sign-in is not kept for the new person', async () => {
	let answer = (_: Response) => {};
	request.mockImplementation((address) =>
		String(address).includes('dashboard')
			? new Promise((resolve) => (answer = resolve))
			: Promise.resolve(json([]))
	);
	const batch = workService.now();
	await vi.waitFor(() => expect(request).toHaveBeenCalled());
	authStore.signIn({ access_token: tokenFor('2') });
	answer(json({ all_tasks: tasks(1) }));
	expect(ids(await batch)).toEqual([1]);
	expect(localStorage.getItem('ql.now.freeze.2')).toBeNull();
});

const toggle = 'PATCH /api/v1/tasks/7/toggle-completed';

test('completing holds when somebody else was faster', async () => {
	answers = { [toggle]: [{}, {}], 'GET /api/v1/tasks/7': { task: task(7, { completed: true }) } };
	expect((await workService.complete('7')).completion.note).toBe(
		'no evidence source connected yet'
	);
	expect(answers[toggle]).toHaveLength(1);

	answers = { [toggle]: [{}, {}], 'GET /api/v1/tasks/7': { task: task(7) } };
	await expect(workService.complete('7')).rejects.toThrow(
		'complete(): the server still reports task 7 as open'
	);
	expect(answers[toggle]).toHaveLength(0);
});

test('a board has one project’s cards, by name and by what became of them', async () => {
	const project_id = 4;
	const landed = (id: number, updated_at: string) =>
		task(id, { project_id, completed: true, updated_at });
	answers = {
		[dashboard]: {
			all_tasks: [
				task(1, { project_id, owner_name: 'Anna Berg' }),
				task(2, { project_id, user_id: 2, staleness: 'dormant' }),
				task(3, { project_id: 5 })
			]
		},
		'GET /api/v1/tasks/?completed=true': [
			landed(8, '2025-06-04T12:00:00'),
			landed(9, '2025-06-02T12:00:00')
		],
		'GET /api/v1/projects/4/members': {
			members: [
				{ user_id: 1, role: 'Owner', full_name: 'Anna Berg' },
				{ user_id: 2, full_name: 'Bo Lund' }
			]
		},
		'GET /api/v1/teams/': [{ id: 6 }],
		'GET /api/v1/teams/6/members': {
			members: [1, 2, 3].map((id) => ({ user_id: id, username: `p${id}` }))
		}
	};
	const board = await workService.board('4');
	expect(board).toMatchObject({
		projectName: 'Project 4',
		openCount: 1,
		landedThisWeek: 1,
		dormantCount: 1,
		totalCount: 3,
		members: [
			{ name: 'You', initials: 'AB' },
			{ name: 'Bo Lund', initials: 'BL' }
		],
		dormant: [{ owner: { name: 'Bo Lund' } }]
	});
	expect(ids(board.tasks)).toEqual([1, 8]);

	const options = await workService.shareOptions('4');
	expect(options).toMatchObject({ canShare: true, members: [{}, { role: 'viewer' }] });
	expect(options.candidates).toEqual([{ id: '3', name: 'p3', initials: 'P3' }]);
	await expect(workService.board('abc')).rejects.toThrow('board(): not a project id: abc');
});

test('a report that can’t be read back is filed all the same', async () => {
	const range = { start: '2025-06-04', end: '2025-06-10', project_id: null, days: [] };
	answers = {
		'GET /api/v1/daily-log/range?start=2025-06-04&end=2025-06-10': range,
		'POST /api/v1/documents': { id: 9 }
	};
	const { delivery } = await workService.sendReport(
		{ kind: 'person', id: '1', label: 'You' },
		'Hi'
	);
	expect(delivery.note).toMatch(/^filed as document 9, but it could not be read back/);
});

test('a refusal says what the backend says, or else something plain', async () => {
	answers = {};
	await expect(workService.today()).rejects.toThrow('No GET /api/v1/daily-log');
	request.mockImplementation(async () => json({ detail: ['x'] }, 500));
	await expect(workService.archive('7', 'no')).rejects.toThrow(/^Quillora has a problem/);
	request.mockImplementation(async () => new Response('<h1>Conflict</h1>', { status: 409 }));
	await expect(workService.archive('7', 'no')).rejects.toThrow(/^Quillora refused it/);
});
