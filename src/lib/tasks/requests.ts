import { apiClient } from '../api/json.ts';
import type { Task } from './task.ts';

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
	apiClient.post<Task>('/api/v1/tasks/', task, { failure: 'Failed to create task' });
