import { fetchFromBackend } from '#lib/api/named.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { AppNotification } from '#lib/notifications/notifications.ts';
import { fetchPeople } from '#lib/organisation/person-requests.ts';
import type { Person } from '#lib/organisation/person.ts';
import type { PageLoad } from './$types';
import { notificationsOf, orNothing } from './tolerant-load.ts';

type SampleTeamData = {
	people: Person[];
	meetings: unknown;
	notifications: AppNotification[];
	authenticated: boolean;
	/** Whose request this answers */
	userId: string | null;
};

export const load: PageLoad = async ({ depends }): Promise<SampleTeamData> => {
	depends('app:auth');
	const { isAuthenticated, user, userId } = authStore;
	if (!isAuthenticated || !user)
		return { people: [], meetings: [], notifications: [], authenticated: false, userId };
	const [people, meetings, notifications] = await Promise.all([
		fetchPeople().catch(orNothing),
		fetchFromBackend('meetings/').catch(orNothing),
		notificationsOf(user.id)
	]);
	return { people, meetings, notifications, authenticated: true, userId };
};
