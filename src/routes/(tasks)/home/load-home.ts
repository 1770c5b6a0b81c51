import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { getCurrentUser } from '#lib/auth/current-user.ts';
import type { DashboardStatistics, Reminder, TaskDashboard } from '#lib/tasks/dashboard.ts';

export type HomeData = {
	/** Null when they can't be had */
	statistics: DashboardStatistics | null;
	dashboard: TaskDashboard | null;
	reminders: Reminder[];
};

/** One silent part mustn't keep the others from showing */
const PATIENCE_MS = 15_000;

async function fetchPart<Data>(name: string, address: string): Promise<Data | null> {
	try {
		return await apiClient.get<Data>(address, { silenceMs: PATIENCE_MS });
	} catch (error) {
		if (error instanceof ApiError) console.warn(`Failed to fetch ${name}:`, error.status);
		else console.error(`Failed to fetch ${name}:`, error);
		return null;
	}
}

/** Never fails: what can't be had is left out. */
export async function loadHome(): Promise<HomeData> {
	const [statistics, dashboard, reminders] = await Promise.all([
		fetchPart<DashboardStatistics>('statistics', '/api/v1/user/statistics'),
		fetchPart<TaskDashboard>('dashboard tasks', '/api/v1/tasks/dashboard'),
		fetchPart('upcoming reminders', '/api/v1/reminders/upcoming'),
		// The greeting needs the name; one that comes later still reaches it
		Promise.race([
			getCurrentUser(),
			new Promise<void>((resolve) => setTimeout(resolve, PATIENCE_MS))
		])
	]);
	return { statistics, dashboard, reminders: listIn<Reminder>(reminders) };
}
