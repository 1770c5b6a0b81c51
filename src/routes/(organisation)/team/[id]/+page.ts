import { error } from '@sveltejs/kit';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { fetchPeople } from '#lib/organisation/person-requests.ts';
import { underWay } from '#lib/api/under-way.ts';
import type { Person } from '#lib/organisation/person.ts';
import { fetchTeam, fetchTeamMembers } from '#lib/organisation/team-requests.ts';
import type { Team, TeamMember } from '#lib/organisation/team.ts';
import type { PageLoad } from './$types';

type FoundTeam = { team: Team | null; members: TeamMember[] };

type TeamData = {
	found: Promise<FoundTeam>;
	people: Promise<Person[]>;
	authenticated: boolean;
	teamId: number | string;
	/** Whose request this answers */
	userId: string | null;
};

async function findTeam(id: number): Promise<FoundTeam> {
	// The requests leave a trace of their failures themselves
	const [team, roster] = await Promise.all([
		fetchTeam(id).catch((failure: Error) =>
			failure.message === 'Team not found'
				? error(404, failure.message)
				: error(500, 'Failed to load team data')
		),
		fetchTeamMembers(id).catch(() => null)
	]);
	return { team, members: roster?.members ?? [] };
}

export const load: PageLoad = ({ params, depends }): TeamData => {
	depends('app:auth');
	const { isAuthenticated, userId } = authStore;
	if (!isAuthenticated)
		return {
			found: Promise.resolve({ team: null, members: [] }),
			people: Promise.resolve([]),
			authenticated: false,
			teamId: params.id,
			userId
		};

	const teamId = Number.parseInt(params.id, 10);
	if (Number.isNaN(teamId)) error(400, 'Invalid team ID');
	return {
		found: underWay(findTeam(teamId)),
		people: fetchPeople().catch(() => []),
		authenticated: true,
		teamId,
		userId
	};
};
