import { fetchNotifications } from '#lib/notifications/notifications.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { User } from '#lib/auth/user.ts';
import { fetchCurrentUser, fetchPeople } from '#lib/organisation/person-requests.ts';
import type { Person } from '#lib/organisation/person.ts';
import { fetchTeams } from '#lib/organisation/team-requests.ts';
import type { Team } from '#lib/organisation/team.ts';
import type { PageLoad } from './$types';

type TeamsData = {
	people: Person[];
	teams: Team[];
	/** An empty list is somebody about whom nothing is known; null when not even that is sure */
	currentUser: User | [] | null;
	error?: string;
};

const nobody = { people: [], teams: [], currentUser: null };

async function findTeams(): Promise<TeamsData> {
	try {
		const [currentUser, people, teams] = await Promise.all([
			fetchCurrentUser().catch((error) => {
				console.error('Error fetching current user:', error);
				return null;
			}),
			fetchPeople(),
			fetchTeams()
		]);
		if (!currentUser && people.length === 0) return nobody;
		return { people, teams, currentUser };
	} catch (error) {
		console.error('Error in load function:', error);
		return { ...nobody, error: 'Could not load data.' };
	}
}

export const load: PageLoad = () => ({
	found: findTeams(),
	// They don't hold up the teams
	notifications: fetchNotifications(),
	/** Whose request this is */
	userId: authStore.userId
});
