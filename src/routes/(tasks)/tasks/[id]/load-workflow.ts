import { ApiError } from '#lib/api/refusal.ts';
import type { TaskWorkflow } from '#lib/tasks/workflow.ts';
import { fetchWorkflow } from './requests.ts';

export type Opening = {
	/** Without a task when there is none of this number */
	workflow: Partial<TaskWorkflow> | null;
	authenticated: boolean;
	error?: string;
};

export async function loadWorkflow(id: string): Promise<Opening> {
	try {
		return { workflow: await fetchWorkflow(id), authenticated: true };
	} catch (failure) {
		const status = failure instanceof ApiError ? failure.status : undefined;
		if (status === 404) return { workflow: {}, authenticated: true };
		if (status === 401)
			return { workflow: null, authenticated: false, error: 'Authentication required' };
		console.error('Failed to load task workflow:', failure);
		return { workflow: null, authenticated: true, error: 'Failed to load task workflow' };
	}
}
