import type { User } from '#lib/auth/user.ts';

type Member = Pick<User, 'primary_organization_id' | 'organizations' | 'organization_id'>;

/** The organisation that somebody's new team belongs to. */
export function getOrganizationId(user: Member | [] | undefined): number | undefined {
	const { primary_organization_id, organizations, organization_id } = (user ?? {}) as Member;
	const id = primary_organization_id || organizations?.[0]?.id || organization_id || undefined;
	if (!id) console.warn('No organization is known for the new team');
	return id;
}
