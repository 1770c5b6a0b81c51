import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchNotifications } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = () => {
	const { userId } = authStore;
	// The way to the login page is the frame's to show
	return { opened: userId ? { userId, notifications: fetchNotifications(userId) } : null };
};
