import type { ContactSuggestionAnswer } from '../../src/lib/calls/call-requests.ts';
import { addContact, contactsOf, linkedUserId } from '../organisation/contacts.ts';
import { fullName, type Person } from '../world.ts';

const contactFor = (owner: Person, other: Person) =>
	contactsOf(owner).find((contact) => linkedUserId(contact) === other.id);

/** What somebody calls another person: as in their contacts, else the person's own name. */
export const knownName = (owner: Person, other: Person) =>
	contactFor(owner, other)?.name ?? fullName(other);

/** A contact of the same name whose account isn't known yet. */
const namesake = (owner: Person, other: Person) =>
	contactsOf(owner).find(
		({ name, email }) => !email && name.trim().toLowerCase() === fullName(other).toLowerCase()
	);

export const suggestionFor = (owner: Person, other: Person): ContactSuggestionAnswer => ({
	suggested: !contactFor(owner, other),
	display_name: fullName(other),
	existing_contact_name: namesake(owner, other)?.name ?? null
});

export function keepContact(owner: Person, other: Person) {
	if (contactFor(owner, other)) return;
	const known = namesake(owner, other);
	if (known) known.email = other.email ?? null;
	else addContact(owner, { name: fullName(other), email: other.email });
}
