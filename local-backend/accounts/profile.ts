import { Hono } from 'hono';
import { jsonBody, trimmed } from '../request.ts';
import { signedIn, type Signed } from './sessions.ts';
import { publicRecord } from './users.ts';
import { personNamed, type Person } from '../world.ts';

function isTimeZone(name: string): boolean {
	try {
		return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }));
	} catch {
		return false;
	}
}

/** The fields that people change themselves, each with its reason to refuse a value. */
const checks: Record<string, (value: string, person: Person) => string | false> = {
	first_name: (value) => !value && 'First name is required',
	last_name: () => false,
	email: (value, person) => {
		if (!/^[^\s@]+@[^\s@]+$/.test(value)) return 'This is not a valid email address';
		return (personNamed(value) ?? person) !== person && 'This email is already in use';
	},
	timezone: (value) => !isTimeZone(value) && 'No such time zone',
	preferred_checkin_time: (value) =>
		!/^([01]\d|2[0-3]):[0-5]\d$/.test(value) && 'The check-in time reads like 08:00'
};

export const profile = new Hono<Signed>();

profile.on(['PUT', 'PATCH'], '/api/v1/users/me', signedIn, async (c) => {
	const person = c.get('person');
	const body = await jsonBody(c);
	const changes: Record<string, string> = {};
	for (const [field, refusal] of Object.entries(checks)) {
		if (body[field] === undefined) continue;
		changes[field] = trimmed(body[field]);
		const detail = refusal(changes[field], person);
		if (detail) return c.json({ detail }, 422);
	}
	Object.assign(person, changes);
	return c.json(publicRecord(person));
});

profile.post('/api/v1/users/me/complete-onboarding', signedIn, (c) => {
	const person = c.get('person');
	person.onboarding_completed = true;
	return c.json(publicRecord(person));
});
