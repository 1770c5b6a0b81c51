import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchNotifications } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = () => {
	const { userId } = authStore;
	return { notifications: userId ? fetchNotifications(userId) : Promise.resolve([]) };
};
