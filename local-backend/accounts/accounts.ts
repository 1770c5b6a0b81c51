import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import { sendMail } from '../mail.ts';
import { hashed } from './password.ts';
import { jsonBody, trimmed } from '../request.ts';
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
const links = new Table<Link>('links');

function newToken(purpose: Purpose, person: Person): string {
	const token = randomBytes(24).toString('base64url');
	links.add({ token, purpose, personId: person.id, until: Date.now() + lifetime[purpose] });
	return token;
}

function holderOf(token: unknown, purpose: Purpose): Person | undefined {
	const link = links.list((link) => link.token === token)[0];
	if (link?.purpose === purpose && link.until > Date.now()) return people.get(link.personId);
}

/** A link works once, and with it go the others that were sent for the same purpose. */
function useUp(purpose: Purpose, person: Person) {
	for (const link of links.list())
		if (link.purpose === purpose && link.personId === person.id) links.remove(link.id);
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

function passwordRefusal(password: string): string | undefined {
	const missing = [
		password.length < 8 && 'at least 8 characters',
		!/[A-Z]/.test(password) && 'one uppercase letter',
		!/[a-z]/.test(password) && 'one lowercase letter',
		!/[0-9]/.test(password) && 'one number'
	].filter(Boolean);
	if (missing.length)
		return `The password needs ${new Intl.ListFormat('en-GB').format(missing as string[])}.`;
}

function letIn(person: Person, password: string) {
	person.password = hashed(password);
	person.awaits = undefined;
	// Whoever followed the link reads mail at this address
	person.verified = true;
	endSessions(person.id);
}

export const accounts = new Hono<Signed>();

accounts.post('/api/v1/auth/complete-signup', async (c) => {
	const { token, username, password, first_name, last_name } = await jsonBody(c);
	const person = holderOf(token, 'completion');
	if (!person)
		return c.json({ detail: 'This invitation link has expired or has already been used.' }, 400);
	const refuse = (detail: string) => c.json({ detail }, 422);
	if (trimmed(username).length < 3) return refuse('Username must be at least 3 characters');
	if ((personNamed(String(username)) ?? person) !== person)
		return refuse('That username is taken. Choose another.');
	if (!trimmed(first_name)) return refuse('First name is required');
	const weakness = passwordRefusal(String(password ?? ''));
	if (weakness) return refuse(weakness);

	useUp('completion', person);
	letIn(person, String(password));
	Object.assign(person, {
		username,
		first_name: trimmed(first_name),
		last_name: trimmed(last_name)
	});
	return c.json({ message: 'Account setup complete' });
});

/** The answer is the same for every address, so that nobody learns who has an account. */
accounts.post('/api/v1/auth/forgot-password', async (c) => {
	const email = trimmed((await jsonBody(c)).email);
	if (!email.includes('@')) return c.json({ detail: 'Enter a valid email address' }, 422);
	const person = personNamed(email);
	if (person?.email) sendWayIn(person);
	return c.json({ message: 'If an account exists, instructions are on their way' });
});

accounts.post('/api/v1/auth/reset-password', async (c) => {
	const { token, new_password } = await jsonBody(c);
	const person = holderOf(token, 'password');
	if (!person) return c.json({ detail: 'Invalid or expired token' }, 400);
	const weakness = passwordRefusal(String(new_password ?? ''));
	if (weakness) return c.json({ detail: weakness }, 422);
	useUp('password', person);
	letIn(person, String(new_password));
	return c.json({ message: 'Password changed' });
});

accounts.post('/api/v1/auth/verify-email', async (c) => {
	const person = holderOf((await jsonBody(c)).token, 'verification');
	if (!person)
		return c.json({ detail: 'This verification link has expired or has already been used.' }, 400);
	useUp('verification', person);
	person.verified = true;
	return c.json({ detail: 'Your email has been verified.' });
});
