import { error } from '@sveltejs/kit';
import { fetchFromBackend } from '#lib/api/named.ts';
import { path } from '#lib/api/path.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { AppNotification } from '#lib/notifications/notifications.ts';
import { fetchPeople } from '#lib/organisation/person-requests.ts';
import type { Person } from '#lib/organisation/person.ts';
import type { Team, TeamMember, TeamRoster } from '#lib/organisation/team.ts';
import { notificationsOf, orNothing } from '../../tolerant-load.ts';
import type { PageLoad } from './$types';

type TeamEditData = {
	team: Team | null;
	teamMedia: unknown[];
	teamMembers: TeamMember[];
	people: Person[];
	notifications: AppNotification[];
	authenticated: boolean;
	teamId: string;
};

export const load: PageLoad = async ({
	params: { id: teamId },
	depends
}): Promise<TeamEditData> => {
	depends('app:auth');
	const { user } = authStore;
	if (!user)
		return {
			team: null,
			teamMedia: [],
			teamMembers: [],
			people: [],
			notifications: [],
			authenticated: false,
			teamId
		};
	const [team, teamMedia, roster, people, notifications] = await Promise.all([
		fetchFromBackend<Team>(path`teams/${teamId}`).catch(orNothing),
		fetchFromBackend<unknown[]>(path`teams/${teamId}/media`).catch(orNothing),
		fetchFromBackend<TeamRoster>(path`teams/${teamId}/members`).catch(orNothing),
		fetchPeople().catch(orNothing),
		notificationsOf(user.id)
	]);
	if (!team || Array.isArray(team)) error(404, 'Team not found');
	return {
		team,
		teamMedia,
		teamMembers: Array.isArray(roster) ? [] : (roster.members ?? []),
		people,
		notifications,
		authenticated: true,
		teamId
	};
};
