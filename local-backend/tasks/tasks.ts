import type { Task } from '../../src/lib/tasks/task.ts';
import { projectTable, roleIn, teamOfProject } from '../organisation/projects.ts';
import { isMember, teamTable, type TeamRow } from '../organisation/teams.ts';
import { refuse } from '../request.ts';
import { Table, type Person } from '../world.ts';

/** What is kept; names and all that time brings are worked out whenever the task is read. */
export type TaskRow = Required<
	Pick<
		Task,
		| 'id'
		| 'title'
		| 'description'
		| 'user_notes'
		| 'due_date'
		| 'completed'
		| 'completed_at'
		| 'created_at'
		| 'updated_at'
		| 'priority'
		| 'priority_set_by_user'
		| 'ai_generated'
		| 'flagged'
		| 'flagged_set_by_user'
		| 'user_id'
		| 'assigned_to_user_id'
		| 'team_id'
		| 'project_id'
		| 'source_trace'
		| 'deletion_requested_by'
		| 'deletion_requested_at'
		| 'last_human_activity_at'
	>
> & {
	/** Whose day's work it is */
	completed_by: number | null;
	is_archived: boolean;
	archive_note: string | null;
};

const blank = {
	description: null,
	user_notes: null,
	due_date: null,
	completed: false,
	completed_at: null,
	completed_by: null,
	priority: null,
	priority_set_by_user: false,
	ai_generated: false,
	flagged: false,
	flagged_set_by_user: false,
	assigned_to_user_id: null,
	team_id: null,
	project_id: null,
	source_trace: null,
	deletion_requested_by: null,
	deletion_requested_at: null,
	last_human_activity_at: null,
	is_archived: false,
	archive_note: null
} satisfies Partial<TaskRow>;

export const taskTable = new Table<TaskRow>('tasks', blank);

export function addTask(owner: Person, details: Pick<Task, 'title'> & Partial<TaskRow>): TaskRow {
	const created_at = details.created_at ?? new Date().toISOString();
	return taskTable.add({
		...blank,
		...(details.completed && { completed_at: created_at, completed_by: owner.id }),
		user_id: owner.id,
		updated_at: created_at,
		...details,
		created_at
	});
}

/** For everything that a person does to a task. */
export function touch(task: TaskRow) {
	task.updated_at = task.last_human_activity_at = new Date().toISOString();
}

export function setCompleted(task: TaskRow, person: Person, completed: boolean) {
	if (task.completed === completed) return;
	task.completed = completed;
	task.completed_at = completed ? new Date().toISOString() : null;
	task.completed_by = completed ? person.id : null;
	touch(task);
}

export const projectOf = ({ project_id }: TaskRow) =>
	project_id === null ? undefined : projectTable.get(project_id);

/** The team that comes with the project, and changes only there. */
export function inheritedTeam(task: TaskRow): TeamRow | undefined {
	const project = projectOf(task);
	return project && teamOfProject(project);
}

export const teamOfTask = (task: TaskRow): TeamRow | undefined =>
	inheritedTeam(task) ?? (task.team_id === null ? undefined : teamTable.get(task.team_id));

const concerns = (person: Person, task: TaskRow) =>
	task.user_id === person.id ||
	task.assigned_to_user_id === person.id ||
	isMember(person, teamOfTask(task));

const projectRole = (person: Person, task: TaskRow) => {
	const project = projectOf(task);
	return project && roleIn(project, person);
};

export const seesTask = (person: Person, task: TaskRow): boolean =>
	concerns(person, task) || projectRole(person, task) !== undefined;

/** Whoever asked for a task's deletion has done with it, until the owner wants to keep it. */
export const isListed = (person: Person, task: TaskRow): boolean =>
	!task.is_archived && task.deletion_requested_by !== person.id && seesTask(person, task);

export const tasksFor = (person: Person) => taskTable.list((task) => isListed(person, task));

/** A person's own work: what is theirs, and what they were given. */
export const workOf = (person: Person) =>
	tasksFor(person).filter(
		({ user_id, assigned_to_user_id }) => (assigned_to_user_id ?? user_id) === person.id
	);

export function taskFor(person: Person, id: unknown): TaskRow {
	const task = taskTable.get(Number(id));
	return task && seesTask(person, task) ? task : refuse(404, 'Task not found');
}

export function taskToChange(person: Person, id: unknown): TaskRow {
	const task = taskFor(person, id);
	if (!concerns(person, task) && projectRole(person, task) === 'viewer')
		refuse(403, 'You can only view this project');
	return task;
}

const belongings: ((task: TaskRow) => void)[] = [];

/** Each module registers here what of its own goes with a task. */
export function onTaskRemoved(forget: (typeof belongings)[number]) {
	belongings.push(forget);
}

export function removeTask(task: TaskRow) {
	for (const forget of belongings) forget(task);
	taskTable.remove(task.id);
}
