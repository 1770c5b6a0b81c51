/*
 * Starts two independent requests as the check-in loads, the waiting atoms and the user's figures.
 * load awaits neither, so they run side by side.
 */
import { apiClient } from '#lib/api/json.ts';
import { underWay } from '#lib/api/under-way.ts';
import { listWaitingAtoms } from '#lib/capture/atoms/atom-requests.ts';
import type { UserStats } from '#lib/capture/capture.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = () => ({
	atoms: underWay(listWaitingAtoms()),
	stats: underWay(apiClient.get<UserStats>('/api/v1/user/stats'))
});
