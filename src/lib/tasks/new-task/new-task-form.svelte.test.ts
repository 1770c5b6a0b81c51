import { flushSync } from 'svelte';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Project } from '../../organisation/project.ts';
import type { Team } from '../../organisation/team.ts';
import { deferred } from '../../testing.ts';
import type { Assignee } from '../assignees.ts';
import type { Task } from '../task.ts';
import { NewTaskForm } from './new-task-form.svelte.ts';

const created = { id: 7, title: 'Call Ann', team_id: 2 } as Task;
const requests = {
	listProjects: vi.fn(async () =>
		[
			{ id: 1, team_id: null },
			{ id: 3, team_id: 2 }
		].map((project) => project as Project)
	),
	readTeams: vi.fn(async () => [{ id: 2, name: 'Design' } as Team]),
	fetchAssignees: vi.fn(async (_teamId: number): Promise<Assignee[]> => [{ id: 9, name: 'Bo' }]),
	createTask: vi.fn(async (_body: Record<string, unknown>) => created),
	updateTask: vi.fn(async () => created),
	assignTask: vi.fn(async () => ({ ...created, assigned_to_user_id: 9 }))
};

let form: NewTaskForm;
let leave: () => void;

function open() {
	leave = $effect.root(() => void (form = new NewTaskForm(requests)));
	flushSync();
}

beforeEach(async () => {
	vi.clearAllMocks();
	sessionStorage.clear();
	open();
	form.loadChoices();
	await vi.waitFor(() => expect(form.projects.data).toHaveLength(2));
	form.fields.title = ' Call Ann ';
});

afterEach(() => leave());

const sent = () => requests.createTask.mock.lastCall?.[0];

test.each([
	['a personal one', {}, { team_id: null, project_id: null }],
	['for a team', { visibility: 'team', teamId: 2 }, { team_id: 2 }],
	['for a team that nobody chose', { visibility: 'team' }, { team_id: null }],
	['in a project', { projectId: 1 }, { team_id: null, project_id: 1 }],
	['in the project of a team', { projectId: 3, teamId: 5 }, { team_id: undefined, project_id: 3 }],
	['with a date', { deadline: '2025-03-14' }, { due_date: '2025-03-14T00:00:00.000Z' }]
] as const)('a task is sent: %s', async (_name, fields, body) => {
	Object.assign(form.fields, fields);
	expect(await form.create()).toEqual({ task: created, done: true });
	expect(sent()).toMatchObject({
		title: 'Call Ann',
		priority: 'medium',
		description: null,
		...body
	});
	expect(form.fields).toMatchObject({ title: '', projectId: null, visibility: 'personal' });
});

test('only blanks are no title', async () => {
	form.fields.title = '  ';
	expect(await form.create()).toBeUndefined();
	expect([form.error, sent()]).toEqual(['Title is required', undefined]);
});

test('a second press while the first is under way creates nothing', async () => {
	const answers = await Promise.all([form.create(), form.create()]);
	expect(answers[1]).toBeUndefined();
	expect(requests.createTask).toHaveBeenCalledOnce();
});

test('people of the team before are neither offered nor given the task', async () => {
	const first = deferred<Assignee[]>();
	requests.fetchAssignees.mockReturnValueOnce(first.promise);
	const late = form.loadMembers(5);
	form.fields.assigneeId = 8;
	await form.loadMembers(2);
	first.resolve([{ id: 8, name: 'Ida' }]);
	await late;
	expect(form.members.data).toEqual([{ id: 9, name: 'Bo' }]);
	expect(form.fields.assigneeId).toBeNull();

	form.fields.assigneeId = 9;
	expect((await form.create())?.task.assigned_to_user_id).toBe(9);
	expect(requests.assignTask).toHaveBeenCalledWith(7, 9);
});

test('a task that nobody could be given is handed over all the same, and never made twice', async () => {
	await form.loadMembers(2);
	form.fields.assigneeId = 9;
	requests.assignTask.mockRejectedValueOnce(new Error('Not in the team'));
	expect(await form.create()).toEqual({ task: created, done: false });
	expect(form.error).toBe('Task created, but assigning it failed: Not in the team');
	expect(form.fields.title).toBe(' Call Ann ');
	leave();
	open();
	await form.loadMembers(2);
	expect(await form.create()).toMatchObject({ done: true });
	expect(requests.createTask).toHaveBeenCalledOnce();
	expect(requests.updateTask).toHaveBeenCalledWith(
		7,
		expect.objectContaining({ title: 'Call Ann' })
	);
});

test('a task whose answer was lost may be there', async () => {
	const lost = new DOMException('Timed out', 'TimeoutError');
	requests.createTask.mockRejectedValueOnce(new Error('Please try again', { cause: lost }));
	expect(await form.create()).toBeUndefined();
	expect(form.error).toContain('have a look before you try again');
});
