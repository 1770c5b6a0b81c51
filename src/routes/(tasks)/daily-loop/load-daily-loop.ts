import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { ApiError } from '#lib/api/refusal.ts';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import type { UserStats } from '#lib/capture/capture.ts';
import type { DashboardTask, TaskDashboard } from '#lib/tasks/dashboard.ts';

export type DailyLoop = {
	/** The capture to decide on */
	suggestedAtom: Atom | null;
	doNextTask: DashboardTask | null;
	stats: UserStats | null;
	atomsFailed: boolean;
	tasksFailed: boolean;
};

type Part<Data> = { ok: boolean; data: Data | null };

/** One silent part mustn't keep the others from showing */
const PATIENCE_MS = 15_000;

async function fetchPart<Data>(path: string): Promise<Part<Data>> {
	try {
		return { ok: true, data: await apiClient.get<Data>(path, { silenceMs: PATIENCE_MS }) };
	} catch (error) {
		if (error instanceof ApiError) console.warn(`[daily-loop] ${path} returned ${error.status}`);
		else console.error(`[daily-loop] failed to fetch ${path}:`, error);
		return { ok: false, data: null };
	}
}

/** Never fails: each part says for itself whether it could be had. */
export async function loadDailyLoop(): Promise<DailyLoop> {
	const [atoms, dashboard, stats] = await Promise.all([
		fetchPart('/api/v1/atoms?status=captured,clarified'),
		fetchPart<TaskDashboard>('/api/v1/tasks/dashboard'),
		fetchPart<UserStats>('/api/v1/user/stats')
	]);
	const waiting = listIn<Atom>(atoms.data);
	return {
		suggestedAtom: waiting.find(({ atom_type }) => atom_type === 'decision') ?? waiting[0] ?? null,
		doNextTask: listIn<DashboardTask>(dashboard.data?.do_next)[0] ?? null,
		stats: stats.data,
		atomsFailed: !atoms.ok,
		tasksFailed: !dashboard.ok
	};
}
