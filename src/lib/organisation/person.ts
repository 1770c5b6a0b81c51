import type { User } from '../auth/user.ts';

/** Somebody of the user's organisation. */
export type Person = {
	/** Their user id */
	id: number;
	full_name?: string;
	name?: string;
	username: string;
	email: string;
} & Pick<User, 'primary_organization_id' | 'organizations' | 'organization_id'>;
