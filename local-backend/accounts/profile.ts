import { Hono } from 'hono';
import * as v from 'valibot';
import { bodyOf, filled, refuse } from '../request.ts';
import { personNamed, type Person } from '../world.ts';
import { signedIn, type Signed } from './sessions.ts';
import { publicRecord } from './users.ts';

function isTimeZone(name: string): boolean {
	try {
		return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }));
	} catch {
		return false;
	}
}

const email = v.pipe(
	v.string(),
	v.trim(),
	v.regex(/^[^\s@]+@[^\s@]+$/, 'This is not a valid email address')
);
const timezone = v.pipe(v.string(), v.trim(), v.check(isTimeZone, 'No such time zone'));
const text = v.pipe(
	v.nullable(v.string()),
	v.transform((value) => value?.trim() ?? '')
);
/** Null takes the value away. */
const removable = <Schema extends v.GenericSchema>(schema: Schema) =>
	v.optional(
		v.pipe(
			v.nullable(schema),
			v.transform((value) => value ?? undefined)
		)
	);

/** The fields that people change themselves, one by one. */
const changes = {
	first_name: v.optional(filled('First name is required')),
	last_name: v.optional(text),
	email: v.optional(email),
	timezone: v.optional(timezone),
	preferred_checkin_time: v.optional(
		v.pipe(
			v.string(),
			v.trim(),
			v.regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'The check-in time reads like 08:00')
		)
	)
};

/** A whole profile may have gaps. */
const wholeProfile = v.object({
	...changes,
	first_name: v.optional(text),
	email: removable(email),
	timezone: removable(timezone),
	department: removable(v.string())
});

export const profile = new Hono<Signed>();

function change(person: Person, changed: Partial<Person>) {
	if (changed.email && (personNamed(changed.email) ?? person) !== person)
		refuse(422, 'This email is already in use');
	return publicRecord(Object.assign(person, changed));
}

profile.patch('/api/v1/users/me', signedIn, async (c) =>
	c.json(change(c.get('person'), await bodyOf(c, v.object(changes))))
);

profile.put('/api/v1/users/me', signedIn, async (c) =>
	c.json(change(c.get('person'), await bodyOf(c, wholeProfile)))
);

profile.post('/api/v1/users/me/complete-onboarding', signedIn, (c) => {
	const person = c.get('person');
	person.onboarding_completed = true;
	return c.json(publicRecord(person));
});
