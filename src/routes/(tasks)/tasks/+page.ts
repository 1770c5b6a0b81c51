import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchNotifications } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';
import { fetchChoices } from './requests.ts';

export const load: PageLoad = ({ url }) => {
	const { userId } = authStore;
	const teamParam = url.searchParams.get('team');
	// The way to the login page is the frame's to show
	if (!userId) return { opened: null };
	// The page shows before either is there
	return {
		opened: {
			userId,
			teamParam,
			notifications: fetchNotifications(userId),
			choices: fetchChoices()
		}
	};
};
