import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchNotifications } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = ({ depends }) => {
	depends('app:auth');
	const { userId } = authStore;
	if (!userId) console.log('Not authenticated in load function');
	// The page doesn't wait for what only its header shows
	return { notifications: userId ? fetchNotifications(userId) : Promise.resolve([]) };
};
