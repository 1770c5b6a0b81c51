import { expect, test } from 'vitest';
import type { Project } from '#lib/organisation/project.ts';
import type { SourceTrace, Task } from '#lib/tasks/task.ts';
import { formatTime } from '#lib/time.ts';
import { filterTasks, noFilters, projectOptions, type TaskFilters } from './task-filters.ts';
import { buildTaskGroups } from './task-groups.ts';
import { sortTasks, type TaskSort } from './task-order.ts';

const now = new Date('2025-06-10T15:00:00');
const task = (id: number, details: Partial<Task> = {}): Task => ({
	id,
	title: `Task ${id}`,
	completed: false,
	created_at: '2025-06-01T10:00:00Z',
	updated_at: '2025-06-01T10:00:00Z',
	user_id: 1,
	...details
});
const from = (trace: Partial<SourceTrace>): Partial<Task> => ({
	source_trace: { kind: 'meeting', label: ' Kickoff ', ...trace }
});
const ids = (tasks: Task[]) => tasks.map(({ id }) => id);
const projects = [
	{ id: 5, name: 'Relaunch', team_id: null },
	{ id: 6, name: 'Archive', team_id: 2 }
] as Project[];

test('tasks stand under their meeting, project or capture', () => {
	const tasks = [
		task(1),
		task(2, from({ meeting_id: 7, occurred_at: '2025-06-03T10:00:00Z' })),
		task(3, from({ meeting_id: 8, occurred_at: '2025-06-02T10:00:00Z' })),
		task(4, from({ media_document_id: 9, occurred_at: '2025-06-05T10:00:00Z' })),
		task(5, { project_id: 5 }),
		task(6, from({ kind: 'capture', label: '', atom_id: 'a' })),
		task(7, from({ meeting_id: 8 })),
		task(8, { ...from({ meeting_id: 8 }), project_id: 5 }),
		task(9, { project_id: 99 }),
		task(10, { project_id: 99 }),
		task(11, from({ label: 'Names no meeting' }))
	];
	const shown = (known: Project[]) =>
		buildTaskGroups(tasks, 'source', known, now).map((group) => [group.label, ids(group.tasks)]);
	expect(shown(projects)).toEqual([
		['Kickoff', [3, 7, 8]],
		['Other meetings', [4, 2]],
		['Unnamed project', [9, 10]],
		['Relaunch', [5]],
		['Quick capture', [6]],
		['Typed by hand, no source', [1, 11]]
	]);
	expect(shown([]).slice(2)).toEqual([
		['Quick capture', [6]],
		['Typed by hand, no source', [1, 5, 9, 10, 11]]
	]);
	const [own, others] = buildTaskGroups(tasks, 'source', projects, now);
	expect(own).toMatchObject({ key: 'meeting:8', selectable: true });
	expect(others).toMatchObject({
		selectable: false,
		sublabel: '2 meetings with one or two tasks each'
	});
});

test('tasks without a project stand last', () => {
	const tasks = [task(1), task(2), task(3, { project_id: 6 })];
	const groups = buildTaskGroups(tasks, 'project', projects, now);
	expect(groups.map(({ label }) => label)).toEqual(['Archive', 'No project']);
});

test.each([
	['2025-06-11T09:00:00', 'This week'],
	['2025-06-03T23:00:00', 'This week'],
	['2025-06-02T23:00:00', 'Last week'],
	['2025-05-27T00:00:00', 'Last week'],
	['2025-05-26T12:00:00', '2–4 weeks'],
	['2025-05-10T12:00:00', '1–3 months'],
	['2025-03-11T12:00:00', 'Older'],
	['soon', 'Older']
])('the age of a task from %s is "%s"', (time, label) => {
	const created_at = label === 'Older' && time === 'soon' ? time : new Date(time).toISOString();
	expect(buildTaskGroups([task(1, { created_at })], 'age', [], now)[0]?.label).toBe(label);
});

test('an age says which days it covers', () => {
	const [group] = buildTaskGroups([task(1)], 'age', [], now);
	const day = (date: number) => formatTime(new Date(2025, 5, date), 'day');
	expect(group?.sublabel).toBe(`${day(-4)} – ${day(2)}`);
});

test.each<[TaskSort, number[]]>([
	['due_date', [3, 1, 5, 2, 4]],
	['priority', [2, 4, 1, 5, 3]],
	['recent', [4, 5, 3, 1, 2]]
])('sorted by %s', (sort, order) => {
	const tasks = [
		task(1, { due_date: '2025-06-12T18:00:00', priority: 'low' }),
		task(2, { created_at: '2025-05-01T10:00:00Z', priority: 'highest' }),
		task(3, { due_date: '2025-06-11', ai_generated: true, priority: 'medium' }),
		task(4, { created_at: '2025-06-09T10:00:00Z', priority: 'high' }),
		task(5, { due_date: '2025-06-12T08:00:00', priority: 'lowest' })
	];
	expect(ids(sortTasks(tasks, sort, now))).toEqual(order);
});

test.each<[string, Partial<TaskFilters>, number[]]>([
	['a level that nobody chose is none', { priority: 'medium' }, [3]],
	['no priority', { priority: 'unset' }, [1, 2, 4]],
	['mine', { assignee: 'me' }, [2]],
	['a teammate’s', { assignee: 'user:9' }, [3]],
	['nobody’s', { assignee: 'unassigned' }, [1, 4]],
	['a project’s', { project: 'project:5' }, [4]],
	['outside of projects', { project: 'none' }, [1, 2, 3]],
	['overdue', { due: 'overdue' }, [1]],
	['due today', { due: 'today' }, [2]],
	['due soon', { due: 'week' }, [2, 3]],
	['without a deadline', { due: 'none' }, [4]],
	['with a word in the notes', { search: ' ANN ' }, [4]]
])('filter: %s', (_name, filters, found) => {
	const tasks = [
		task(1, { due_date: '2025-06-09', ai_generated: true, priority: 'medium' }),
		task(2, { due_date: '2025-06-10T00:00:00Z', assigned_to_user_id: 1 }),
		task(3, { due_date: '2025-06-17', assigned_to_user_id: 9, priority: 'medium' }),
		task(4, { project_id: 5, user_notes: 'Ask Ann' })
	];
	expect(ids(filterTasks(tasks, { ...noFilters, ...filters }, 1, now))).toEqual(found);
});

test.each([
	['all', ['Archive', 'Relaunch']],
	['private', ['Relaunch']],
	['team:2', ['Archive']]
] as const)('projects of the scope %s', (scope, names) => {
	expect(projectOptions(projects, scope).map(({ label }) => label)).toEqual(names);
});
