import { apiClient } from '#lib/api/json.ts';
import { ApiError } from '#lib/api/refusal.ts';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import type { UserStats } from '#lib/capture/capture.ts';
import { listWaitingAtoms } from '#lib/capture/atoms/atom-requests.ts';
import type { PageLoad } from './$types';
import { sortByAge, type Captures } from './captures.ts';

type CheckinData = Captures & { stats: UserStats | null };

export const load: PageLoad = async (): Promise<CheckinData> => {
	const stats = loadStats();
	try {
		return { ...sortByAge(await loadAtoms()), stats: await stats };
	} catch (error) {
		console.error('[CHECKIN] Error loading data:', error);
		return { ...sortByAge([]), stats: null };
	}
};

async function loadAtoms(): Promise<Atom[]> {
	try {
		return await listWaitingAtoms();
	} catch (error) {
		if (!(error instanceof ApiError)) throw error;
		if (error.status === 401)
			console.log('[CHECKIN] Token expired during load, atoms will load after refresh');
		return [];
	}
}

async function loadStats(): Promise<UserStats | null> {
	try {
		return await apiClient.get<UserStats>('/api/v1/user/stats');
	} catch (error) {
		if (!(error instanceof ApiError)) console.error('[CHECKIN] Error loading stats:', error);
		return null;
	}
}
