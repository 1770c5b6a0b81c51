import type { User } from '#lib/auth/user.ts';
import type { Team } from '#lib/organisation/team.ts';

export function canDeleteTeam(team: Team | null, user: User | null): boolean {
	if (!team || !user) return false;
	if (user.is_superuser === true) return true;
	return typeof team.created_by_user_id === 'number' && team.created_by_user_id === user.id;
}
