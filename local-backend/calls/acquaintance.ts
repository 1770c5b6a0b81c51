import type { ContactSuggestionAnswer } from '../../src/lib/calls/call.ts';
import { addContact, contactTable, linkedUserId } from '../organisation/contacts.ts';
import type { Person } from '../world.ts';

export const nameOf = ({ first_name, last_name, username }: Person) =>
	[first_name, last_name].filter(Boolean).join(' ') || username;

const contactsOf = (owner: Person) => contactTable.list(({ owner_id }) => owner_id === owner.id);
const contactFor = (owner: Person, other: Person) =>
	contactsOf(owner).find((contact) => linkedUserId(contact) === other.id);

/** What somebody calls another person: as in their contacts, else the person's own name. */
export const knownName = (owner: Person, other: Person) =>
	contactFor(owner, other)?.name ?? nameOf(other);

/** A contact that can only be this person: the same name, and no address that says otherwise. */
const namesake = (owner: Person, other: Person) =>
	contactsOf(owner).find(
		({ name, email }) => !email && name.trim().toLowerCase() === nameOf(other).toLowerCase()
	);

export function suggestionFor(owner: Person, other: Person): ContactSuggestionAnswer {
	if (contactFor(owner, other))
		return { suggested: false, display_name: null, existing_contact_name: null };
	return {
		suggested: true,
		display_name: nameOf(other),
		existing_contact_name: namesake(owner, other)?.name ?? null
	};
}

export function keepContact(owner: Person, other: Person) {
	if (contactFor(owner, other)) return;
	const known = namesake(owner, other);
	if (known) known.email = other.email ?? null;
	else addContact(owner, { name: nameOf(other), email: other.email });
}
