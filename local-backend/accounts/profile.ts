import { Hono } from 'hono';
import * as v from 'valibot';
import { bodyOf, filled, refuse } from '../request.ts';
import { personNamed } from '../world.ts';
import { signedIn, type Signed } from './sessions.ts';
import { publicRecord } from './users.ts';

function isTimeZone(name: string): boolean {
	try {
		return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }));
	} catch {
		return false;
	}
}

/** The fields that people change themselves. */
const changes = v.object({
	first_name: v.optional(filled('First name is required')),
	last_name: v.optional(
		v.pipe(
			v.nullable(v.string()),
			v.transform((name) => name?.trim() ?? '')
		)
	),
	email: v.optional(
		v.pipe(v.string(), v.trim(), v.regex(/^[^\s@]+@[^\s@]+$/, 'This is not a valid email address'))
	),
	timezone: v.optional(v.pipe(v.string(), v.trim(), v.check(isTimeZone, 'No such time zone'))),
	preferred_checkin_time: v.optional(
		v.pipe(
			v.string(),
			v.trim(),
			v.regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'The check-in time reads like 08:00')
		)
	)
});

export const profile = new Hono<Signed>();

profile.on(['PUT', 'PATCH'], '/api/v1/users/me', signedIn, async (c) => {
	const person = c.get('person');
	const changed = await bodyOf(c, changes);
	if (changed.email && (personNamed(changed.email) ?? person) !== person)
		refuse(422, 'This email is already in use');
	return c.json(publicRecord(Object.assign(person, changed)));
});

profile.post('/api/v1/users/me/complete-onboarding', signedIn, (c) => {
	const person = c.get('person');
	person.onboarding_completed = true;
	return c.json(publicRecord(person));
});
