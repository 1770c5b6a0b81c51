import { apiClient } from '../api/json.ts';

const bulk = (action: 'complete' | 'delete', name: string, task_ids: number[]) =>
	apiClient.post(
		`/api/v1/tasks/bulk/${action}`,
		{ task_ids },
		{ failure: ({ status }) => `${name} failed: ${status}` }
	);

export const bulkCompleteTasks = (ids: number[]) => bulk('complete', 'Bulk complete', ids);
export const bulkDeleteTasks = (ids: number[]) => bulk('delete', 'Bulk delete', ids);
