import type { Atom } from '#lib/capture/atoms/atom.ts';
import { apiClient } from '#lib/api/json.ts';
import { workflowStats, type InsightRange, type WorkflowStats } from './workflow-stats.ts';

export async function loadWorkflowStats(range: InsightRange): Promise<WorkflowStats> {
	try {
		const atoms = await apiClient.get<Atom[]>('/api/v1/atoms');
		if (!Array.isArray(atoms)) throw new TypeError('The answer is no list of atoms');
		return workflowStats(atoms, range);
	} catch (error) {
		console.error('[WorkflowInsights] Failed to load stats:', error);
		throw error;
	}
}
