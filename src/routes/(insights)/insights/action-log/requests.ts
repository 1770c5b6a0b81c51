import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { query } from '#lib/api/path.ts';
import type { ActionLogEntry } from './entry.ts';

export const fetchActionLog = async (domain: string): Promise<ActionLogEntry[]> =>
	listIn(await apiClient.get(`/api/v1/action-log${query({ domain: domain || null })}`));
