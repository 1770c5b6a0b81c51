/** A person as the backend sends them; fields that the client doesn't know pass through. */
export type UserRecord = {
	id: number;
	username: string;
	email?: string;
	first_name?: string | null;
	last_name?: string | null;
	timezone?: string;
	is_superuser?: boolean;
	onboarding_completed?: boolean;
	has_captured_before?: boolean;
	flow_tutorial_completed?: boolean;
	preferred_checkin_time?: string;
	primary_organization_id?: number;
	organizations?: { id: number; name?: string }[];
	organization_id?: number;
};

/** The signed-in person, with names that can be shown and edited as they are. */
export type User = UserRecord & { first_name: string; last_name: string };

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');
const capitalised = (word: string) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase();

/** Fills the gaps of a record; who has no first name gets one made from the user name. */
export function wholeUser(record: UserRecord): User {
	const username = textOf(record.username) || textOf(record.email);
	const user = {
		...record,
		username,
		first_name: textOf(record.first_name),
		last_name: textOf(record.last_name),
		is_superuser: record.is_superuser === true
	};
	if (user.first_name) return user;
	const name = username.split('@')[0]!;
	const pieces = name.split(/[._\s]+/).filter(Boolean);
	if (pieces.length < 2) return { ...user, first_name: capitalised(pieces[0] ?? name) };
	const [first, ...rest] = pieces.map(capitalised);
	return { ...user, first_name: first!, last_name: rest.join(' ') };
}
