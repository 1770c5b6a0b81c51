import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import * as v from 'valibot';
import { sendMail } from '../mail.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import { hashed, newPassword } from './password.ts';
import { endSessions, type Signed } from './sessions.ts';
import { Table } from '../store.ts';
import { onNewPerson, people, personNamed, type Person } from '../world.ts';

type Purpose = 'completion' | 'password' | 'verification';

const lifetime: Record<Purpose, number> = {
	completion: 7 * 24 * 3600_000,
	password: 3600_000,
	verification: 24 * 3600_000
};

type Link = { id: number; token: string; purpose: Purpose; personId: number; until: number };
const linkTable = new Table<Link>('links');

function newToken(purpose: Purpose, person: Person): string {
	const token = randomBytes(24).toString('base64url');
	linkTable.add({ token, purpose, personId: person.id, until: Date.now() + lifetime[purpose] });
	return token;
}

function holderOf(token: string, purpose: Purpose, refusal: string): Person {
	const link = linkTable.list((link) => link.token === token)[0];
	const isGood = link?.purpose === purpose && link.until > Date.now();
	return (isGood && people.get(link.personId)) || refuse(400, refusal);
}

/** A link works once, and with it go the others that were sent for the same purpose. */
function useUp(purpose: Purpose, person: Person) {
	for (const link of linkTable.list())
		if (link.purpose === purpose && link.personId === person.id) linkTable.remove(link.id);
}

/** The mail that leads somebody into the account: to finish it, or to a new password. */
function sendWayIn(person: Person) {
	const email = person.email!;
	if (person.awaits === 'completion') {
		const query = new URLSearchParams({ token: newToken('completion', person), email });
		sendMail(email, 'Complete your Quillora account', `/signup?${query}`);
	} else if (person.awaits === 'password') {
		const token = newToken('password', person);
		sendMail(email, 'Set your Quillora password', `/reset-password?token=${token}&setup=true`);
	} else {
		const token = newToken('password', person);
		sendMail(email, 'Reset your Quillora password', `/reset-password?token=${token}`);
	}
}

onNewPerson((person) => {
	if (person.awaits) {
		// Nobody signs in before the link was used
		person.verified = false;
		sendWayIn(person);
	} else if (!person.verified) {
		const token = newToken('verification', person);
		sendMail(person.email!, 'Verify your email address', `/verify-email?token=${token}`);
	}
});

function letIn(person: Person, password: string) {
	person.password = hashed(password);
	person.awaits = undefined;
	// Whoever followed the link reads mail at this address
	person.verified = true;
	endSessions(person.id);
}

export const links = new Hono<Signed>();

const token = v.optional(v.string(), '');

const completion = v.object({
	token,
	username: v.pipe(
		filled('Username must be at least 3 characters'),
		v.minLength(3, 'Username must be at least 3 characters')
	),
	password: newPassword,
	first_name: filled('First name is required'),
	last_name: v.optional(v.pipe(v.string(), v.trim()), '')
});

links.post('/api/v1/auth/complete-signup', async (c) => {
	const { token, password, ...names } = await bodyOf(c, completion);
	const refusal = 'This invitation link has expired or has already been used.';
	const person = holderOf(token, 'completion', refusal);
	if ((personNamed(names.username) ?? person) !== person)
		refuse(422, 'That username is taken. Choose another.');
	useUp('completion', person);
	letIn(person, password);
	Object.assign(person, names);
	return c.json({ message: 'Account setup complete' });
});

const noAddress = 'Enter a valid email address';
const lostPassword = v.object({ email: v.pipe(filled(noAddress), v.includes('@', noAddress)) });

/** The answer is the same for every address, so that nobody learns who has an account. */
links.post('/api/v1/auth/forgot-password', async (c) => {
	const person = personNamed((await bodyOf(c, lostPassword)).email);
	if (person?.email) sendWayIn(person);
	return c.json({ message: 'If an account exists, instructions are on their way' });
});

links.post('/api/v1/auth/reset-password', async (c) => {
	const { token: sent, new_password } = await bodyOf(
		c,
		v.object({ token, new_password: newPassword })
	);
	const person = holderOf(sent, 'password', 'Invalid or expired token');
	useUp('password', person);
	letIn(person, new_password);
	return c.json({ message: 'Password changed' });
});

links.post('/api/v1/auth/verify-email', async (c) => {
	const { token: sent } = await bodyOf(c, v.object({ token }));
	const refusal = 'This verification link has expired or has already been used.';
	const person = holderOf(sent, 'verification', refusal);
	useUp('verification', person);
	person.verified = true;
	return c.json({ detail: 'Your email has been verified.' });
});
