import type { Project } from '#lib/organisation/project.ts';
import { daysUntilDue } from '#lib/tasks/due.ts';
import { isPriorityUnset, type Task, type TaskPriority } from '#lib/tasks/task.ts';
import { cleanText } from './clean-text.ts';
import { teamIdOf, type Scope } from './requests.ts';

export type TaskFilters = {
	search: string;
	project: 'any' | 'none' | `project:${number}`;
	priority: 'any' | 'unset' | TaskPriority;
	due: 'any' | 'overdue' | 'today' | 'week' | 'none';
	assignee: 'any' | 'me' | 'unassigned' | `user:${number}`;
};

export const noFilters: TaskFilters = {
	search: '',
	project: 'any',
	priority: 'any',
	due: 'any',
	assignee: 'any'
};

export const countFilters = ({ search, ...choices }: TaskFilters) =>
	Object.values(choices).filter((choice) => choice !== 'any').length + (search.trim() ? 1 : 0);

function isDue(task: Task, due: TaskFilters['due'], now: Date): boolean {
	if (due === 'none') return !task.due_date;
	const days = daysUntilDue(task.due_date, now);
	if (days === null) return false;
	if (due === 'overdue') return days < 0;
	return days >= 0 && days <= (due === 'today' ? 0 : 7);
}

export function filterTasks(
	tasks: Task[],
	{ search, project, priority, due, assignee }: TaskFilters,
	me: number,
	now: Date
): Task[] {
	const words = search.trim().toLowerCase();
	const projectId = project === 'none' ? null : Number(project.slice('project:'.length));
	const userId = { me, unassigned: null }[assignee as string];
	const wantedUser = userId === undefined ? Number(assignee.slice('user:'.length)) : userId;
	return tasks.filter(
		(task) =>
			(priority === 'any' ||
				(isPriorityUnset(task) ? priority === 'unset' : priority === task.priority)) &&
			(assignee === 'any' || (task.assigned_to_user_id ?? null) === wantedUser) &&
			(project === 'any' || (task.project_id ?? null) === projectId) &&
			(due === 'any' || isDue(task, due, now)) &&
			(!words ||
				[task.title, task.description, task.user_notes].some((text) =>
					text?.toLowerCase().includes(words)
				))
	);
}

type Option<Value> = { value: Value; label: string };

const byLabel = (a: Option<unknown>, b: Option<unknown>) => a.label.localeCompare(b.label);

/** Everybody else who has a task in the list. */
export function assigneeOptions(tasks: Task[], me: number): Option<`user:${number}`>[] {
	const names = new Map<number, string>();
	for (const { assigned_to_user_id: id, assigned_to_name: name } of tasks)
		if (id != null && id !== me) names.set(id, cleanText(name) || `User ${id}`);
	return [...names].map(([id, label]) => ({ value: `user:${id}` as const, label })).sort(byLabel);
}

/** The projects that fit the scope. */
export function projectOptions(projects: Project[], scope: Scope): Option<`project:${number}`>[] {
	const teamId = teamIdOf(scope);
	return projects
		.filter(({ team_id }) => scope === 'all' || (team_id ?? null) === teamId)
		.map(({ id, name }) => ({ value: `project:${id}` as const, label: cleanText(name) }))
		.sort(byLabel);
}
