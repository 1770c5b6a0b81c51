import { fetchWithAuth } from '../api/fetch-with-auth.ts';

async function bulk(action: 'complete' | 'delete', name: string, task_ids: number[]) {
	const response = await fetchWithAuth(`/api/v1/tasks/bulk/${action}`, {
		method: 'POST',
		headers: { 'Content-Type': 'application/json' },
		credentials: 'include',
		body: JSON.stringify({ task_ids })
	});
	if (!response.ok) throw new Error(`${name} failed: ${response.status}`);
	return response.json();
}

export const bulkCompleteTasks = (ids: number[]) => bulk('complete', 'Bulk complete', ids);
export const bulkDeleteTasks = (ids: number[]) => bulk('delete', 'Bulk delete', ids);
