import { apiClient, statusLine, thinking } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import type { CleanupDashboard, CleanupLogEntry, CleanupRunResult, UndoAnswer } from './cleanup.ts';

export const fetchDashboard = () =>
	apiClient.get<CleanupDashboard>('/api/v1/cleanup/dashboard', statusLine);

export const fetchLogs = async (domain: string, agent: string): Promise<CleanupLogEntry[]> =>
	listIn(
		await apiClient.get(
			`/api/v1/cleanup/logs${query({ domain: domain || null, agent_name: agent || null })}`,
			statusLine
		)
	);

export const undoLog = (id: number) =>
	apiClient.post<UndoAnswer>(path`/api/v1/cleanup/logs/${id}/undo`, null, statusLine);

/** Reads everything that was captured, which may take minutes. */
export const runCleanup = () =>
	apiClient.post<CleanupRunResult>('/api/v1/cleanup/agents/run', null, {
		...statusLine,
		...thinking
	});
