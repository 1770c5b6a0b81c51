/*
 * Fetches the figures and the recent items for the analytics page. Every request goes through
 * `fetchPart`, which logs a failure and passes it on, so callers still have to handle it.
 */
import { apiClient, type RequestOptions } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { query } from '#lib/api/path.ts';
import type { UserStats } from '#lib/capture/capture.ts';
import type { SearchResult } from '#lib/search/search.ts';

async function fetchPart<Answer>(path: string, options?: RequestOptions): Promise<Answer> {
	try {
		return await apiClient.get<Answer>(path, options);
	} catch (error) {
		console.error('Analytics error:', error);
		throw error;
	}
}

export const fetchStats = () =>
	fetchPart<UserStats | null>('/api/v1/user/stats', {
		failure: ({ status }) => `Could not load your stats (HTTP ${status}).`
	});

/**
 * Captures and tasks differ only in the filter; each asks for at most ten.
 */
const fetchRecent = async (type_filter: string): Promise<SearchResult[]> =>
	listIn(await fetchPart(`/api/v1/search${query({ type_filter, limit: 10 })}`), 'results');

export const fetchRecentCaptures = () => fetchRecent('atom');

export const fetchRecentTasks = () => fetchRecent('task');
