import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { underWay } from '#lib/api/under-way.ts';
import type { PageLoad } from './$types';
import { fetchHeaderNotifications, fetchProfile } from './requests.ts';

export const load: PageLoad = () => {
	const { userId } = authStore;
	if (!userId) return { userId };
	return {
		/** Whose page this is */
		userId,
		profile: underWay(fetchProfile()),
		notifications: underWay(fetchHeaderNotifications())
	};
};
