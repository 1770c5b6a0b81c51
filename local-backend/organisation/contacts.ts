import { Hono } from 'hono';
import type { Contact } from '../../src/lib/organisation/contact.ts';
import { limitOf } from '../request.ts';
import { searchable } from '../search.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { onNewPerson, personNamed, Table, type Person } from '../world.ts';

type OwnedContact = Omit<Contact, 'linked_user_id'> & { owner_id: number };

export const contactTable = new Table<OwnedContact>('contacts');

export function addContact(
	owner: Person,
	details: { name: string } & Partial<Pick<Contact, 'email' | 'phone' | 'notes'>>
) {
	return contactTable.add({
		email: null,
		phone: null,
		notes: null,
		created_at: new Date().toISOString(),
		created_by: owner.username,
		owner_id: owner.id,
		...details
	});
}

export function contactOf(owner: Person, id: unknown): OwnedContact | undefined {
	const contact = contactTable.get(Number(id));
	return contact?.owner_id === owner.id ? contact : undefined;
}

/** The account behind a contact, found by its address. */
export function linkedUserId(contact: OwnedContact): number | null {
	const person = contact.email ? personNamed(contact.email) : undefined;
	return person?.verified && person.id !== contact.owner_id ? person.id : null;
}

export function contactRecord(contact: OwnedContact): Contact {
	const { owner_id: _owner, ...record } = contact;
	return { ...record, linked_user_id: linkedUserId(contact) };
}

onNewPerson((person) => {
	const samples = [
		{ name: 'Priya Nair', notes: 'Accountant. Wants the receipts by the 5th.' },
		{ name: 'Jonas Weber', email: 'jonas@weber-print.test', phone: '+49 30 5550 118' },
		{ name: 'Maja Holm', email: 'maja@holmcoffee.test', notes: 'Runs the website relaunch.' },
		{ name: 'Bo Lund', email: 'bo.lund@quillora.test' },
		{ name: 'Anna Berg', email: 'anna@quillora.test' }
	];
	for (const sample of samples) if (sample.email !== person.email) addContact(person, sample);
});

const textOf = ({ email, phone, notes }: OwnedContact) =>
	[email, phone, notes].filter(Boolean).join(' · ');

const contactsOf = (person: Person) =>
	contactTable.list((contact) => contact.owner_id === person.id).reverse();

searchable((person) =>
	contactsOf(person).map((contact) => ({
		id: `contact_${contact.id}`,
		type: 'contact',
		title: contact.name,
		content: textOf(contact),
		metadata: { created_at: contact.created_at }
	}))
);

export const contacts = new Hono<Signed>();

contacts.get('/api/v1/contacts', signedIn, (c) => {
	const wanted = (c.req.query('q') ?? '').trim().toLowerCase();
	const found = contactsOf(c.get('person')).filter((contact) =>
		`${contact.name} ${textOf(contact)}`.toLowerCase().includes(wanted)
	);
	return c.json(found.slice(0, limitOf(c, found.length)).map(contactRecord));
});
