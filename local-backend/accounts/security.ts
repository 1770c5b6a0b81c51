import { Hono } from 'hono';
import * as v from 'valibot';
import { DAY_MS } from '../days.ts';
import { bodyOf, refuse } from '../request.ts';
import { deletionOf, deletions } from './deletions.ts';
import { hashed, matches, newPassword } from './password.ts';
import { endSessions, signedIn, type Signed } from './sessions.ts';

const GRACE_DAYS = 30;
const ATTEMPTS_PER_MINUTE = 5;
/** When somebody tried to change a password, by person */
const attempts = new Map<number, number[]>();

function countAttempt(personId: number) {
	const recent = (attempts.get(personId) ?? []).filter((time) => time > Date.now() - 60_000);
	if (recent.length >= ATTEMPTS_PER_MINUTE) refuse(429, 'Too many attempts');
	attempts.set(personId, [...recent, Date.now()]);
}

export const security = new Hono<Signed>();

const passwordChange = v.object({ current_password: v.string(), new_password: newPassword });

security.post('/api/v1/auth/change-password', signedIn, async (c) => {
	const person = c.get('person');
	const { current_password, new_password } = await bodyOf(c, passwordChange);
	countAttempt(person.id);
	if (!(await matches(current_password, person.password))) refuse(401, 'Wrong password');
	person.password = hashed(new_password);
	endSessions(person.id);
	return c.json({ message: 'Password changed' });
});

security.get('/api/v1/users/me/deletion-status', signedIn, (c) => {
	const scheduled_for = deletionOf(c.get('person'))?.scheduled_for ?? null;
	return c.json({ pending: !!scheduled_for, scheduled_for });
});

security.post('/api/v1/users/me/request-deletion', signedIn, async (c) => {
	const person = c.get('person');
	const { reason } = await bodyOf(c, v.object({ reason: v.nullish(v.string(), null) }));
	const { scheduled_for } =
		deletionOf(person) ??
		deletions.add({
			person_id: person.id,
			reason,
			scheduled_for: new Date(Date.now() + GRACE_DAYS * DAY_MS).toISOString()
		});
	return c.json({ scheduled_for });
});

security.post('/api/v1/users/me/cancel-deletion', signedIn, (c) => {
	const deletion = deletionOf(c.get('person'));
	if (deletion) deletions.remove(deletion.id);
	return c.json({ pending: false });
});
