import type { Task } from '../../src/lib/tasks/task.ts';
import { seesProject, projectTable, teamOfProject } from '../organisation/projects.ts';
import { isMember, teamTable } from '../organisation/teams.ts';
import { fullName, people, Table, type Person } from '../world.ts';

/** What is kept; names are looked up whenever the task is read. */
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
	>
>;

export const taskTable = new Table<TaskRow>('tasks');

export function addTask(owner: Person, details: Pick<Task, 'title'> & Partial<TaskRow>): TaskRow {
	const created_at = details.created_at ?? new Date().toISOString();
	return taskTable.add({
		description: null,
		user_notes: null,
		due_date: null,
		completed: false,
		completed_at: details.completed ? created_at : null,
		priority: null,
		priority_set_by_user: false,
		ai_generated: false,
		flagged: false,
		flagged_set_by_user: false,
		user_id: owner.id,
		assigned_to_user_id: null,
		team_id: null,
		project_id: null,
		source_trace: null,
		updated_at: created_at,
		...details,
		created_at
	});
}

const projectOf = ({ project_id }: TaskRow) =>
	project_id === null ? undefined : projectTable.get(project_id);

/** A task under a project is shared as the project is. */
function teamOf(task: TaskRow) {
	const project = projectOf(task);
	if (project) return teamOfProject(project);
	return task.team_id === null ? undefined : teamTable.get(task.team_id);
}

const nameOf = (id: number | null) => {
	const person = id === null ? undefined : people.get(id);
	return person ? fullName(person) : null;
};

export function taskRecord(task: TaskRow): Task {
	const team = teamOf(task);
	return {
		...task,
		owner_name: nameOf(task.user_id),
		assigned_to_name: nameOf(task.assigned_to_user_id),
		team_id: team?.id ?? null,
		team_name: team?.name ?? null,
		team_inherited_from_project: team !== undefined && projectOf(task) !== undefined
	};
}

export const seesTask = (person: Person, task: TaskRow): boolean =>
	task.user_id === person.id ||
	task.assigned_to_user_id === person.id ||
	seesProject(person, task.project_id) ||
	isMember(person, teamOf(task));
