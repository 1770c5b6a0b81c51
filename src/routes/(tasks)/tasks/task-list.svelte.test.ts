import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Project } from '#lib/organisation/project.ts';
import type { Team } from '#lib/organisation/team.ts';
import type { Task } from '#lib/tasks/task.ts';
import { deferred } from '#lib/testing.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import { TaskActions } from './task-actions.svelte.ts';
import { TaskList } from './task-list.svelte.ts';

const tasks = (count: number, details: Partial<Task> = {}) =>
	Array.from({ length: count }, (_, i) => ({ id: i + 1, title: `Task ${i}`, ...details }) as Task);
const teams = [{ id: 2, name: 'Design' }] as Team[];
const projects = [{ id: 5, name: 'Relaunch', team_id: null }] as Project[];

const fetchTasks = vi.fn(async () => tasks(11));
let list: TaskList;
let leave = () => {};

function actionsWith(requests: object) {
	let actions!: TaskActions;
	leave = $effect.root(() => void (actions = new TaskActions(list.tasks, requests as never)));
	return actions;
}

afterEach(() => leave());

beforeEach(() => {
	fetchTasks.mockReset().mockImplementation(async () => tasks(11));
	list = new TaskList(1, fetchTasks);
});

test.each([
	[teams, '2', 'team:2'],
	[teams, '3', 'all'],
	[teams, null, 'all'],
	[[], '2', 'private']
])('the list begins with what the address and the teams allow', async (teams, param, scope) => {
	await list.open(teams, param);
	expect(list.wanted.scope).toBe(scope);
	expect(fetchTasks).toHaveBeenCalledExactlyOnceWith(list.wanted);
});

test('a slow answer never replaces that of a later scope', async () => {
	const slow = deferred<Task[]>();
	fetchTasks.mockReturnValueOnce(slow.promise);
	const first = list.want({ scope: 'all' });
	await list.want({ scope: 'private' });
	slow.resolve(tasks(1));
	await first;
	expect(list.tasks.shown).toHaveLength(11);
});

test('a failure says so, and leaves the old rows where they are still true', async () => {
	await list.refresh();
	fetchTasks.mockRejectedValueOnce(new Error('500'));
	await list.refresh();
	expect([list.failed, list.tasks.shown.length]).toEqual([true, 11]);
	fetchTasks.mockRejectedValueOnce(new Error('500'));
	await list.want({ status: 'completed' });
	expect([list.failed, list.tasks.shown]).toEqual([true, []]);
	await list.refresh();
	expect([list.failed, list.tasks.shown.length]).toEqual([false, 11]);
});

test('a change that fails after its page was left is told as a toast', async () => {
	await list.refresh();
	const updateTaskPriority = vi.fn().mockRejectedValue(new Error('500'));
	const actions = actionsWith({ updateTaskPriority });
	const saving = actions.setPriority(list.tasks.shown[0]!, 'high');
	actions.visit.end();
	await saving;
	expect(actions.failure).toBeUndefined();
	expect(toastStore.toasts.at(-1)?.message).toBe('“Task 0”: Could not save the priority.');
});

test('a task whose archiving lost its answer is archived by the next try, not opened', async () => {
	await list.refresh();
	let completed = false;
	const toggleTaskCompleted = vi.fn(async () => ({ completed: (completed = !completed) }));
	const actions = actionsWith({ toggleTaskCompleted });
	const [task] = list.tasks.shown as [Task];
	toggleTaskCompleted.mockImplementationOnce(async () => {
		completed = true;
		throw new Error('lost');
	});
	await actions.toggleCompleted(task);
	expect(actions.failure?.message).toBe('Could not archive the task.');
	await actions.toggleCompleted(task);
	expect([list.tasks.shown[0]!.completed, completed]).toEqual([true, true]);
	expect(actions.failure).toBeUndefined();
});

test('a page that is no longer there gives way to the last one', async () => {
	await list.refresh();
	list.groupBy('none');
	list.page = 2;
	expect(list.visible).toHaveLength(1);
	list.tasks.apply([11], null);
	expect([list.page, list.visible.length]).toEqual([1, 10]);
});

test('people and projects that the list no longer has are no filter', async () => {
	fetchTasks.mockResolvedValueOnce(tasks(1, { assigned_to_user_id: 9 }));
	list.projects = projects;
	await list.open(teams, null);
	list.filter({ assignee: 'user:9', project: 'project:5' });
	list.dropLostChoices();
	expect(list.filterCount).toBe(2);
	await list.want({ scope: 'team:2' });
	list.dropLostChoices();
	expect(list.filterCount).toBe(0);
});

test('assigning sends the team only when the task moves there', async () => {
	await list.refresh();
	const assignTask = vi.fn(async (id: number, assigned_to_user_id: number | null) => {
		return { id, assigned_to_user_id, team_id: 2, team_name: 'Design' } as Task;
	});
	const actions = actionsWith({ assignTask });
	const first = () => list.tasks.shown[0]!;
	await actions.assign(first(), 9, 2);
	expect(assignTask).toHaveBeenLastCalledWith(1, 9, 2);
	expect(first()).toMatchObject({ team_id: 2, team_name: 'Design', assigned_to_user_id: 9 });
	await actions.assign(first(), 9, 2);
	expect(assignTask).toHaveBeenCalledOnce();
	await actions.assign(first(), null);
	expect(assignTask).toHaveBeenLastCalledWith(1, null, undefined);
});

test('a title that was refused is tried again for its own task', async () => {
	await list.refresh();
	const saveTitle = vi.fn().mockRejectedValueOnce(new Error('500')).mockResolvedValue({});
	const actions = actionsWith({ saveTitle });
	const [first, second] = list.tasks.shown as [Task, Task];
	actions.editTitle(first);
	actions.editing!.text = 'Call Ann';
	await actions.saveTitle();
	actions.editTitle(second);
	actions.editing!.text = 'Half a ti';
	actions.retry();
	await vi.waitFor(() => expect(list.tasks.shown[0]!.title).toBe('Call Ann'));
	expect(saveTitle).toHaveBeenLastCalledWith(first.id, 'Call Ann');
	expect(actions.editing).toMatchObject({ id: second.id, text: 'Half a ti' });
});
