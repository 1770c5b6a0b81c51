import type { Team, TeamMember, TeamRole } from '../../src/lib/organisation/team.ts';
import { refuse } from '../request.ts';
import { onNewOrganisation, people, fullName, Table, type Person } from '../world.ts';

export type TeamRow = Omit<Team, 'meeting_count'> & {
	organization_id: number;
	members: { user_id: number; role: TeamRole }[];
};

export const teamTable = new Table<TeamRow>('teams', { organization_id: 1, members: [] });

export const isMember = (person: Person, team: TeamRow | undefined) =>
	team?.members.some((member) => member.user_id === person.id) ?? false;

export const teamsOf = (person: Person) => teamTable.list((team) => isMember(person, team));

/** A team that somebody belongs to; the others don't exist for them. */
export function teamOf(person: Person, id: unknown): TeamRow {
	const team = teamTable.get(Number(id));
	return team && isMember(person, team) ? team : refuse(404, 'Team not found');
}

export function addTeam(
	founder: Person,
	details: Pick<TeamRow, 'name' | 'organization_id'> & Partial<TeamRow>
): TeamRow {
	const now = new Date().toISOString();
	return teamTable.add({
		description: null,
		logo_url: null,
		created_by_user_id: founder.id,
		created_at: now,
		updated_at: now,
		members: [{ user_id: founder.id, role: 'Admin' }],
		...details
	});
}

export function joinTeam(team: TeamRow, person: Person, role: TeamRole) {
	if (!isMember(person, team)) team.members = [...team.members, { user_id: person.id, role }];
}

export const roster = (team: TeamRow): TeamMember[] =>
	team.members.map(({ user_id, role }) => {
		const person = people.get(user_id)!;
		return {
			id: user_id,
			user_id,
			username: person.username,
			email: person.email ?? '',
			full_name: fullName(person),
			role,
			avatar_url: null
		};
	});

onNewOrganisation((founder, colleagues) => {
	const samples = [
		{ name: 'Design', description: 'Everything that people see, from the first sketch on.' },
		{ name: 'Client work', description: null }
	];
	const organization_id = founder.organizations![0]!.id;
	for (const sample of samples) {
		const team = addTeam(founder, { ...sample, organization_id });
		for (const colleague of colleagues) joinTeam(team, colleague, 'Member');
	}
});
