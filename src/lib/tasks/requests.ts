import { apiClient, type RequestOptions } from '../api/json.ts';
import { listIn } from '../api/list.ts';
import { path, query } from '../api/path.ts';
import { refusalText } from '../api/refusal.ts';
import { authStore } from '../auth/auth-state.svelte.ts';
import { refused, traced, withReason } from '../api/failures.ts';
import { parseTime } from '../time.ts';
import { makeOnce } from '../make-once.ts';
import type { Task, TaskPriority } from './task.ts';

const bulk = (action: 'complete' | 'delete', name: string, task_ids: number[]) =>
	apiClient.post(
		`/api/v1/tasks/bulk/${action}`,
		{ task_ids },
		{ failure: ({ status }) => `${name} failed: ${status}` }
	);

export const bulkCompleteTasks = (ids: number[]) => bulk('complete', 'Bulk complete', ids);
export const bulkDeleteTasks = (ids: number[]) => bulk('delete', 'Bulk delete', ids);

export type NewTask = Pick<Task, 'title'> &
	Partial<
		Pick<
			Task,
			| 'description'
			| 'user_notes'
			| 'priority'
			| 'due_date'
			| 'completed'
			| 'flagged'
			| 'team_id'
			| 'project_id'
		>
	>;

/** Two clocks rarely agree. */
const CLOCK_MS = 5 * 60_000;

/** However it is sent, the same task isn't made again when only its answer got lost. */
export const taskMaker = <Wish extends Pick<Task, 'title'> & Partial<Task>>(
	make: (task: Wish) => Promise<Task>
) =>
	makeOnce(
		'task',
		make,
		async (task, begun) => {
			const wanted = query({ team_id: task.team_id, completed: false });
			return listIn<Task>(await apiClient.get(`/api/v1/tasks/${wanted}`)).find(
				({ title, project_id, user_id, created_at }) =>
					title === task.title &&
					(project_id ?? null) === (task.project_id ?? null) &&
					String(user_id) === authStore.userId &&
					Number(parseTime(created_at)) > begun
			);
		},
		() => Date.now() - CLOCK_MS
	);

export const createTask = taskMaker((task: NewTask) =>
	apiClient.post<Task>('/api/v1/tasks/', task, {
		failure: (_, { body }) => withReason('Failed to create task', body)
	})
);

const missing = 'Task not found';

function announce(doing: string, id: number) {
	console.log(`${doing} task ${id}:`, authStore.token ? 'Token present' : 'No token');
}

/** Somebody else's task stays until its owner agrees; it leaves the list of whoever asked. */
export function deleteTask(id: number): Promise<{ deletion_requested?: boolean }> {
	announce('Deleting', id);
	const failure = refused('delete task', { missing, quoting: true });
	return traced('deleteTask', apiClient.delete(path`/api/v1/tasks/${id}`, { failure }));
}

export const resolveTaskDeletionRequest = (id: number, approve: boolean) =>
	traced(
		'resolveTaskDeletionRequest',
		apiClient.post(
			path`/api/v1/tasks/${id}/deletion-request/resolve?approve=${String(approve)}`,
			null,
			{
				failure: ({ status }, { text }) => {
					console.error(`Failed to resolve deletion request: ${status} - ${text}`);
					return `Failed to resolve deletion request: ${status}`;
				}
			}
		)
	);

/** Turns an open task into a completed one and back. To be sure of the outcome: `completeTask`. */
export function toggleTaskCompleted(id: number): Promise<Task> {
	announce('Toggling completion of', id);
	const failure = refused('toggle task completion', { missing, quoting: true });
	return traced(
		'toggleTaskCompleted',
		apiClient.patch<Task>(path`/api/v1/tasks/${id}/toggle-completed`, null, { failure })
	);
}

/**
 * The backend only knows toggles, and the first one takes back what somebody else, or a try whose
 * answer got lost, has done already.
 */
export async function toggleTo<
	Field extends 'completed' | 'flagged',
	Answer extends Pick<Task, Field>
>(field: Field, wanted: boolean, toggle: () => Promise<Answer>): Promise<Answer> {
	const task = await toggle();
	return !!task[field] === wanted ? task : toggle();
}

/** `toggle` answers the task as it is afterwards. */
export async function completeTask<Id extends number | string = number>(
	id: Id,
	toggle: (id: Id) => Promise<Task> = (id) => toggleTaskCompleted(Number(id))
): Promise<Task> {
	const task = await toggleTo('completed', true, () => toggle(id));
	if (!task.completed) throw new Error(`complete(): the server still reports task ${id} as open`);
	return task;
}

export function toggleTaskFlagged(id: number): Promise<Task> {
	announce('Toggling the flag of', id);
	const failure = refused('toggle task flag');
	return traced(
		'toggleTaskFlagged',
		apiClient.put<Task>(path`/api/v1/tasks/${id}/toggle-flag`, null, { failure })
	);
}

/** Fields that are left out keep their values. The answer is the whole task. */
export const updateTask = (
	id: number,
	changes: Partial<Task>,
	failure?: RequestOptions['failure']
) => apiClient.put<Task>(path`/api/v1/tasks/${id}`, changes, { failure });

export function updateTaskPriority(id: number, priority: TaskPriority): Promise<Task> {
	announce('Updating the priority of', id);
	const failure = refused('update task priority', { missing, quoting: true });
	return traced(
		'updateTaskPriority',
		updateTask(id, { priority, priority_set_by_user: true }, failure)
	);
}

/** Somebody of another team takes the task with them: the answer says whose it is now. */
export const assignTask = (id: number, userId: number | null, teamId?: number) =>
	updateTask(
		id,
		{ assigned_to_user_id: userId, team_id: teamId },
		({ status }, { body }) => refusalText(body) ?? `Failed to assign task: ${status}`
	);

/** Null makes the task personal. */
export const changeTaskTeam = (id: number, team_id: number | null) =>
	updateTask(
		id,
		{ team_id },
		({ status }, { body }) => refusalText(body) ?? `Failed to change the task's team: ${status}`
	);
