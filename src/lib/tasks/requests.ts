import { apiClient, type RequestOptions } from '../api/json.ts';
import { path } from '../api/path.ts';
import { ApiError, refusalText } from '../api/refusal.ts';
import { authStore } from '../auth/auth-state.svelte.ts';
import { refused, traced } from '../api/failures.ts';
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

export const createTask = (task: NewTask) =>
	apiClient.post<Task>('/api/v1/tasks/', task, {
		failure: (_, { body }) =>
			['Failed to create task', refusalText(body)].filter(Boolean).join(': ')
	});

const missing = 'Task not found';

/** Whether a request failed because somebody has deleted what it was about. */
export const isMissing = (failure: unknown) =>
	failure instanceof ApiError && failure.status === 404;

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
 * Completes a task, also when somebody else did so a moment ago and the first toggle opens it again.
 * `toggle` answers the task as it is afterwards.
 */
export async function completeTask<Id extends number | string = number>(
	id: Id,
	toggle: (id: Id) => Promise<Task> = (id) => toggleTaskCompleted(Number(id))
): Promise<Task> {
	let task = await toggle(id);
	if (!task.completed) task = await toggle(id);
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
