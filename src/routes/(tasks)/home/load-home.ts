import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { underWay } from '#lib/api/under-way.ts';
import type { DashboardStatistics, Reminder, TaskDashboard } from '#lib/tasks/dashboard.ts';

async function fetchPart<Data>(name: string, address: string): Promise<Data> {
	try {
		return await apiClient.get<Data>(address);
	} catch (error) {
		if (error instanceof ApiError) console.warn(`Failed to fetch ${name}:`, error.status);
		else console.error(`Failed to fetch ${name}:`, error);
		throw error;
	}
}

export const fetchStatistics = () =>
	fetchPart<DashboardStatistics | null>('statistics', '/api/v1/user/statistics');

export const fetchDashboard = () =>
	fetchPart<TaskDashboard | null>('dashboard tasks', '/api/v1/tasks/dashboard');

export const fetchReminders = async () =>
	listIn<Reminder>(await fetchPart('upcoming reminders', '/api/v1/reminders/upcoming'));

export type HomeRequests = ReturnType<typeof loadHome>;

/** Asks for all parts at once. Each comes, or fails, by itself. */
export const loadHome = () => ({
	statistics: underWay(fetchStatistics()),
	dashboard: underWay(fetchDashboard()),
	reminders: underWay(fetchReminders())
});
