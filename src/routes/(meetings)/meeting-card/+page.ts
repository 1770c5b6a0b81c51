import { redirect } from '@sveltejs/kit';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchNotifications } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = () => {
	if (!authStore.userId) redirect(307, '/login');
	// They hold nothing up
	return { notifications: fetchNotifications() };
};
