import { error } from '@sveltejs/kit';
import { fetchFromBackend } from '#lib/api/named.ts';
import { path } from '#lib/api/path.ts';
import { ConnectionError, TROUBLED } from '#lib/api/refusal.ts';
import { underWay } from '#lib/api/under-way.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { User } from '#lib/auth/user.ts';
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
};

const nobody = { team: null, teamMedia: [], teamMembers: [], people: [], notifications: [] };

/** Nobody said that the team is gone. */
function unreadable(failure: unknown): never {
	console.error('Error loading team:', failure);
	if (failure instanceof ConnectionError)
		error(503, { message: failure.message, awaits: 'network' });
	error(500, TROUBLED);
}

async function findTeam(id: string, user: User): Promise<TeamEditData> {
	const [team, teamMedia, roster, people, notifications] = await Promise.all([
		fetchFromBackend<Team>(path`teams/${id}`).catch(unreadable),
		fetchFromBackend<unknown[]>(path`teams/${id}/media`).catch(orNothing),
		fetchFromBackend<TeamRoster>(path`teams/${id}/members`).catch(orNothing),
		fetchPeople().catch(orNothing),
		notificationsOf(user.id)
	]);
	if (!team || Array.isArray(team)) error(404, 'Team not found');
	const teamMembers = Array.isArray(roster) ? [] : (roster.members ?? []);
	return { team, teamMedia, teamMembers, people, notifications };
}

export const load: PageLoad = ({ params: { id: teamId }, depends }) => {
	depends('app:auth');
	const { user } = authStore;
	return {
		found: underWay(user ? findTeam(teamId, user) : Promise.resolve(nobody)),
		authenticated: !!user,
		teamId
	};
};
