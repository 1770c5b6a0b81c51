import type { ProjectAccess, ProjectMember, ProjectRole } from './project.ts';
import type { TeamMember } from './team.ts';

/** What somebody may do with a project: their own entry counts before what their team may do. */
export function effectiveRole(
	{ members, team_shared }: Pick<ProjectAccess, 'members' | 'team_shared'>,
	userId: number | string | null | undefined
): ProjectRole {
	const own = members?.find((member) => String(member.user_id) === String(userId));
	return own?.role ?? (team_shared ? 'editor' : 'viewer');
}

export const mayEdit = (role: ProjectRole) => role === 'owner' || role === 'editor';

/** How many people see a project, each counted once. */
export const peopleWithAccess = (
	members: Pick<ProjectMember, 'user_id'>[],
	teamRoster: Pick<TeamMember, 'user_id'>[]
) => new Set([...members, ...teamRoster].map(({ user_id }) => user_id)).size;
