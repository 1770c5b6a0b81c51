import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import type { Decision, DecisionEvent } from './decision.ts';

export const fetchDecisions = async (status: string): Promise<Decision[]> =>
	listIn(await apiClient.get(`/api/v1/decisions${query({ status: status || null })}`));

export const fetchTimeline = async ({ id }: Decision): Promise<DecisionEvent[]> =>
	listIn(await apiClient.get(path`/api/v1/decisions/${id}/timeline`), 'events');
