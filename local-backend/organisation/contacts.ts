import { Hono } from 'hono';
import * as v from 'valibot';
import type { Contact, ContactInput, ContactLink } from '../../src/lib/organisation/contact.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled, limitOf, ownRow } from '../request.ts';
import { searchable } from '../search.ts';
import { onNewPerson, personNamed, Table, type Person } from '../world.ts';

type ContactRow = Omit<Contact, 'linked_user_id'> & { user_id: number };

export const contactTable = new Table<ContactRow>('contacts');

export function addContact(
	owner: Person,
	details: { name: string } & Partial<ContactInput & Pick<Contact, 'confidence'>>
) {
	return contactTable.add({
		email: null,
		phone: null,
		notes: null,
		created_at: new Date().toISOString(),
		created_by: owner.username,
		user_id: owner.id,
		...details
	});
}

export const contactsOf = (person: Person) =>
	contactTable.list((contact) => contact.user_id === person.id).reverse();

export const contactOf = (owner: Person, id: unknown) => ownRow(contactTable, id, owner, 'contact');

/** The account behind a contact, found by its address. */
export function linkedUserId(contact: ContactRow): number | null {
	const person = contact.email ? personNamed(contact.email) : undefined;
	return person?.verified && person.id !== contact.user_id ? person.id : null;
}

/** Under whatever names others keep somebody with an account. */
export function contactsBehind(person: Person) {
	const names = [person.username, person.email].map((name) => name?.toLowerCase());
	return contactTable.list(
		({ email, user_id }) =>
			!!email && person.verified && user_id !== person.id && names.includes(email.toLowerCase())
	);
}

export function contactRecord(contact: ContactRow): Contact {
	const { user_id: _owner, ...record } = contact;
	return { ...record, linked_user_id: linkedUserId(contact) };
}

type LinkRow = ContactLink & { contact_id: number };
const linkTable = new Table<LinkRow>('contact_links');

export const linkContact = ({ id }: { id: number }, link: Omit<ContactLink, 'id'>) =>
	linkTable.add({ ...link, contact_id: id });

export const unlinkContact = (linkId: number) => linkTable.remove(linkId);

const linksOf = (contact: { id: number }) => linkTable.list((l) => l.contact_id === contact.id);

const linkRecord = ({ contact_id: _contact, ...link }: LinkRow): ContactLink => link;

export const contactNamed = (owner: Person, name: string) =>
	contactsOf(owner).find((contact) => contact.name === name)!;

onNewPerson((person) => {
	const samples = [
		{ name: 'Priya Nair', notes: 'Accountant. Wants the receipts by the 5th.', confidence: 0.82 },
		{ name: 'Jonas Weber', email: 'jonas@weber-print.test', phone: '+49 30 5550 118' },
		{ name: 'Maja Holm', email: 'maja@holmcoffee.test', notes: 'Runs the website relaunch.' },
		{ name: 'Bo Lund', email: 'bo.lund@quillora.test' },
		{ name: 'Anna Berg', email: 'anna@quillora.test' }
	];
	for (const sample of samples) if (sample.email !== person.email) addContact(person, sample);
	linkContact(contactNamed(person, 'Maja Holm'), {
		target_type: 'invoice',
		target_id: 'HC-2041',
		relationship_type: 'sent it'
	});
});

const textOf = ({ email, phone, notes }: ContactRow) =>
	[email, phone, notes].filter(Boolean).join(' · ');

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

const name = filled('A contact needs a name');
const optionalText = v.optional(v.nullable(v.string()));
const details = { email: optionalText, phone: optionalText, notes: optionalText };

contacts.post('/api/v1/contacts', signedIn, async (c) => {
	const input = await bodyOf(c, v.object({ name, ...details }));
	return c.json(contactRecord(addContact(c.get('person'), input)), 201);
});

contacts.get('/api/v1/contacts/:id', signedIn, (c) =>
	c.json(contactRecord(contactOf(c.get('person'), c.req.param('id'))))
);

contacts.patch('/api/v1/contacts/:id', signedIn, async (c) => {
	const contact = contactOf(c.get('person'), c.req.param('id'));
	Object.assign(contact, await bodyOf(c, v.object({ name: v.optional(name), ...details })));
	return c.json(contactRecord(contact));
});

contacts.delete('/api/v1/contacts/:id', signedIn, (c) => {
	const contact = contactOf(c.get('person'), c.req.param('id'));
	for (const link of linksOf(contact)) linkTable.remove(link.id);
	contactTable.remove(contact.id);
	return c.body(null, 204);
});

contacts.get('/api/v1/contacts/:id/links', signedIn, (c) =>
	c.json(linksOf(contactOf(c.get('person'), c.req.param('id'))).map(linkRecord))
);

const linkBody = v.object({
	target_type: v.pipe(v.string(), v.nonEmpty()),
	target_id: v.union([v.number(), v.string()]),
	relationship_type: v.optional(v.string()),
	confidence: v.optional(v.nullable(v.number()))
});

contacts.post('/api/v1/contacts/:id/links', signedIn, async (c) => {
	const contact = contactOf(c.get('person'), c.req.param('id'));
	return c.json(linkRecord(linkContact(contact, await bodyOf(c, linkBody))), 201);
});
