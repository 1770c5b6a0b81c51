import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchNotifications } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = ({ depends }) => {
	depends('app:auth');
	const { userId } = authStore;
	// The list doesn't wait for them
	return { notifications: userId ? fetchNotifications(userId) : Promise.resolve([]) };
};
