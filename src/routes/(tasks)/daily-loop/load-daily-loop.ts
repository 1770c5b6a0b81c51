import { aside } from '#lib/api/aside.ts';
import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { underWay } from '#lib/api/under-way.ts';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import type { UserStats } from '#lib/capture/capture.ts';
import type { DashboardTask, TaskDashboard } from '#lib/tasks/dashboard.ts';

async function fetchPart<Data>(path: string): Promise<Data | null> {
	try {
		return await apiClient.get<Data>(path);
	} catch (error) {
		if (error instanceof ApiError) console.warn(`[daily-loop] ${path} returned ${error.status}`);
		else console.error(`[daily-loop] failed to fetch ${path}:`, error);
		throw error;
	}
}

/** The capture to decide on */
async function fetchSuggestedAtom(): Promise<Atom | null> {
	const waiting = listIn<Atom>(await fetchPart('/api/v1/atoms?status=captured,clarified'));
	return waiting.find(({ atom_type }) => atom_type === 'decision') ?? waiting[0] ?? null;
}

async function fetchNextTask(): Promise<DashboardTask | null> {
	const dashboard = await fetchPart<TaskDashboard>('/api/v1/tasks/dashboard');
	return listIn<DashboardTask>(dashboard?.do_next)[0] ?? null;
}

export type DailyLoop = ReturnType<typeof loadDailyLoop>;

/** Asks for all parts at once. Each comes, or fails, by itself. */
export const loadDailyLoop = () => ({
	suggestedAtom: underWay(fetchSuggestedAtom()),
	doNextTask: underWay(fetchNextTask()),
	stats: aside(fetchPart<UserStats>('/api/v1/user/stats'), null)
});
