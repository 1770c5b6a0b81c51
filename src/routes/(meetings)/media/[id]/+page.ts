import { fetchNotifications } from '#lib/notifications/notifications.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = ({ params }) => {
	const { userId } = authStore;
	return {
		mediaId: params.id,
		// It doesn't hold up the page
		notifications: userId ? fetchNotifications() : Promise.resolve([])
	};
};
