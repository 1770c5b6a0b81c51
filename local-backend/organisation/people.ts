/*
 * Answers a signed-in person with the verified people who share an organisation with them, which
 * includes themselves once verified.
 */
import { Hono } from 'hono';
import type { Person as PersonRecord } from '../../src/lib/organisation/person.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { fullName, organisationIds, people as everybody } from '../world.ts';

export const people = new Hono<Signed>();

people.get('/api/v1/organizations/people', signedIn, (c) => {
	const own = organisationIds(c.get('person'));
	// One organisation in common is enough: somebody in 1 and 4 sees somebody in 4 and 9.
	const colleagues = everybody.list(
		(person) => person.verified && organisationIds(person).some((id) => own.includes(id))
	);
	return c.json(
		colleagues.map((person): PersonRecord => ({
			id: person.id,
			full_name: fullName(person),
			username: person.username,
			email: person.email ?? '',
			primary_organization_id: person.primary_organization_id
		}))
	);
});
