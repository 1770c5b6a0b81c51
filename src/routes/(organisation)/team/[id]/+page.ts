import { error } from '@sveltejs/kit';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchPeople } from '#lib/organisation/person-requests.ts';
import type { Person } from '#lib/organisation/person.ts';
import { fetchTeam, fetchTeamMembers } from '#lib/organisation/team-requests.ts';
import type { Team, TeamMember } from '#lib/organisation/team.ts';
import type { PageLoad } from './$types';

type TeamData = {
	team: Team | null;
	members: TeamMember[];
	people: Person[];
	authenticated: boolean;
	teamId: number | string;
	/** Whose request this answers */
	userId: string | null;
};

export const load: PageLoad = async ({ params, depends }): Promise<TeamData> => {
	depends('app:auth');
	const { isAuthenticated, userId } = authStore;
	const nobody = { team: null, members: [], people: [], authenticated: false, userId };
	if (!isAuthenticated) return { ...nobody, teamId: params.id };

	const teamId = Number.parseInt(params.id, 10);
	if (Number.isNaN(teamId)) error(400, 'Invalid team ID');
	// The requests leave a trace of their failures themselves
	const [team, roster, people] = await Promise.all([
		fetchTeam(teamId).catch((failure: Error) =>
			failure.message === 'Team not found'
				? error(404, failure.message)
				: error(500, 'Failed to load team data')
		),
		fetchTeamMembers(teamId).catch(() => null),
		fetchPeople().catch(() => [])
	]);
	return { team, members: roster?.members ?? [], people, authenticated: true, teamId, userId };
};
