// @vitest-environment node
import { afterEach, expect, test, vi } from 'vitest';
import { backend } from '../app.ts';
import { ask, freshPerson, signIn } from '../test-person.ts';

// Puts the real clock back even when a test has failed, so that a shifted date does not reach the
// next one.
afterEach(() => vi.useRealTimers());

/** The token of the latest mail to an address, as its reader would carry it to the page. */
async function mailedToken(email: string): Promise<string> {
	// Encoded because an address may hold a plus sign, as in 'cara+new', which a query would read
	// as a space. The newest mail comes first in the list.
	const { body } = await ask('GET', `/local/mail?to=${encodeURIComponent(email)}`);
	return new URL(body[0].link).searchParams.get('token')!;
}

test('an invited person completes the account once and signs in to the onboarding', async () => {
	const email = 'cara+new@quillora.test';
	const invited = await freshPerson({ email, awaits: 'completion' });
	// The password is right, but the account is not completed yet: hence 403 and not 401.
	expect((await signIn(email, invited.password)).status).toBe(403);

	const other = await freshPerson();
	const completion = {
		token: await mailedToken(email),
		username: 'cara',
		password: 'Morning7',
		first_name: 'Cara',
		last_name: ''
	};
	// Changes one field of an otherwise valid form, so that each refusal has a single cause.
	const complete = (changes = {}) =>
		ask('POST', '/api/v1/auth/complete-signup', { ...completion, ...changes });

	// A username may not be somebody else's e-mail either, whatever its case. 'morning' breaks all
	// three password rules: it has seven letters, no capital and no number. A first name of one
	// space counts as empty.
	for (const [changes, reason] of [
		[{ username: other.email.toUpperCase() }, /taken/],
		[{ password: 'morning' }, /8 characters, one uppercase letter and one number/],
		[{ first_name: ' ' }, /First name/]
	] as const) {
		const refused = await complete(changes);
		expect(refused.status).toBe(422);
		expect(refused.body.detail).toMatch(reason);
	}
	// The three refusals have not used up the token. This success does, so the next attempt gets
	// 400 and 'Morning7' stays the password.
	expect((await complete()).status).toBe(200);
	expect((await complete({ password: 'Stolen123' })).status).toBe(400);

	const { token } = await signIn('cara', 'Morning7');
	const { body: user } = await ask('GET', '/api/v1/users/me', undefined, token);
	expect(user).toMatchObject({ first_name: 'Cara', email, onboarding_completed: false });
	expect(Object.keys(user)).not.toContain('password');
});

test('a forgotten password is replaced by a link that works once and ends every session', async () => {
	const person = await freshPerson();
	// Asked directly because the cookie in the answer's headers is needed at the end, to try the
	// old session.
	const login = await backend.request('/api/v1/auth/login', {
		method: 'POST',
		body: new URLSearchParams({ username: person.username, password: person.password })
	});
	const forgot = (email: string) => ask('POST', '/api/v1/auth/forgot-password', { email });
	const reset = (token: string, new_password = 'Evening8') =>
		ask('POST', '/api/v1/auth/reset-password', { token, new_password });

	// Both answers must be alike, or the form would tell which addresses have an account.
	expect(await forgot('nobody@quillora.test')).toEqual(await forgot(person.email));
	const first = await mailedToken(person.email);
	await forgot(person.email);
	const second = await mailedToken(person.email);

	// A refused password leaves the link usable, as the next line shows with the same token.
	expect((await reset(second, 'weak')).status).toBe(422);
	expect((await reset(second)).status).toBe(200);
	// One reset ends both links: the second because it was used, the first although it never was.
	for (const used of [first, second])
		expect(await reset(used)).toMatchObject({
			status: 400,
			body: { detail: expect.stringMatching(/token/) }
		});
	expect((await signIn(person.username, person.password)).status).toBe(401);
	expect((await signIn(person.username, 'Evening8')).status).toBe(200);
	// Sends back only the name and value of the cookie: what follows the first semicolon are
	// attributes, which a browser does not return. The session began before the reset and must
	// have ended with it.
	const refresh = await backend.request('/api/v1/auth/refresh', {
		method: 'POST',
		headers: { Cookie: login.headers.get('Set-Cookie')!.split(';')[0]! }
	});
	expect(refresh.status).toBe(401);
});

test('an account without a password gets a set-up link, and a new one when that is lost', async () => {
	const { email } = await freshPerson({ awaits: 'password' });
	await ask('POST', '/api/v1/auth/forgot-password', { email });
	const { body: mails } = await ask('GET', `/local/mail?to=${email}`);
	// One mail came with the account and one from the request just made; the newer one stands
	// first and must lead to the set-up as well.
	expect(mails).toHaveLength(2);
	expect(mails[0].link).toMatch(/\/reset-password\?token=.+&setup=true$/);
	const token = await mailedToken(email);
	await ask('POST', '/api/v1/auth/reset-password', { token, new_password: 'Evening8' });
	expect((await signIn(email, 'Evening8')).status).toBe(200);
});

test('links expire, and one kind does not open another door', async () => {
	// Only `Date` is faked. Real timers go on running, so nothing that waits for one gets stuck.
	vi.useFakeTimers({ toFake: ['Date'] });
	const person = await freshPerson({ verified: false });
	const token = await mailedToken(person.email);
	const verify = () => ask('POST', '/api/v1/auth/verify-email', { token });

	// A token for verifying an address must not set a password. The attempt does not use it up
	// either: it verifies further down.
	const misused = await ask('POST', '/api/v1/auth/reset-password', {
		token,
		new_password: 'Evening8'
	});
	expect(misused.status).toBe(400);
	const now = Date.now();
	// After 25 hours the link has expired. With the clock set back it works again, so age is
	// judged at each use and a late attempt destroys nothing.
	vi.setSystemTime(now + 25 * 3600_000);
	expect((await verify()).status).toBe(400);
	vi.setSystemTime(now);
	expect((await signIn(person.username, person.password)).status).toBe(403);
	expect((await verify()).status).toBe(200);
	// Works once: the same token that has just verified the address is now refused.
	expect((await verify()).status).toBe(400);
	expect((await signIn(person.username, person.password)).status).toBe(200);
});

test('people change their own profile, but not into somebody else or an admin', async () => {
	const person = await freshPerson({ onboarding_completed: false });
	const other = await freshPerson();
	const change = (body: object) => person.ask('PATCH', '/api/v1/users/me', body);

	// One fault in each: an address taken by somebody else, though written in capitals, a text
	// that is no address, an empty name, an unknown time zone and an hour past 23.
	for (const body of [
		{ email: other.email.toUpperCase() },
		{ email: 'nowhere' },
		{ first_name: '' },
		{ timezone: 'Mars/Base' },
		{ preferred_checkin_time: '25:00' }
	])
		expect((await change(body)).status).toBe(422);

	// `is_superuser` does not make the request fail. The other two fields are taken over and this
	// one is passed by, as the final check shows.
	await change({ preferred_checkin_time: '13:00', timezone: 'Asia/Tokyo', is_superuser: true });
	await person.ask('POST', '/api/v1/users/me/complete-onboarding');
	// Fields left out here keep their values: the check-in time and the time zone from the request
	// above are still there at the end. A last name of null is read back as an empty text.
	await person.ask('PUT', '/api/v1/users/me', {
		first_name: 'New',
		last_name: null,
		email: person.email
	});
	expect((await person.ask('GET', '/api/v1/users/me')).body).toMatchObject({
		first_name: 'New',
		last_name: '',
		preferred_checkin_time: '13:00',
		timezone: 'Asia/Tokyo',
		onboarding_completed: true,
		is_superuser: false
	});
});

test('a whole profile may have gaps, and keeps the department', async () => {
	const person = await freshPerson();
	// An empty first name passes here, though PATCH refuses it in the test above. Null empties the
	// last name, but takes e-mail and time zone out of the answer altogether.
	const profile = { first_name: '', last_name: null, email: null, timezone: null };
	await person.ask('PUT', '/api/v1/users/me', { ...profile, department: 'Sales' });
	const { body } = await person.ask('GET', '/api/v1/users/me');
	expect(body).toMatchObject({ first_name: '', last_name: '', department: 'Sales' });
	expect(body).not.toHaveProperty('email');
	expect(body).not.toHaveProperty('timezone');
});

test('a changed password ends every sign-in at once', async () => {
	const person = await freshPerson();
	// The spaces belong to the new password. At the end 'Evening8' without them is refused and the
	// exact text gets in.
	const change = (current_password: string, new_password = ' Evening8 ') =>
		person.ask('POST', '/api/v1/auth/change-password', { current_password, new_password });

	// Neither a wrong current password nor a weak new one ends the session; only the change that
	// succeeds does, and it also ends the session that asked for it.
	expect((await change('Wrong123')).status).toBe(401);
	expect((await person.ask('GET', '/api/v1/users/me')).status).toBe(200);
	expect((await change(person.password, 'weak')).status).toBe(422);
	expect((await change(person.password)).status).toBe(200);
	expect((await person.ask('GET', '/api/v1/users/me')).status).toBe(401);
	expect((await signIn(person.username, 'Evening8')).status).toBe(401);
	expect((await signIn(person.username, ' Evening8 ')).status).toBe(200);
});

test('passwords are not guessed by trying many', async () => {
	vi.useFakeTimers({ toFake: ['Date'] });
	const person = await freshPerson();
	const attempt = async () => {
		const passwords = { current_password: 'Wrong123', new_password: 'Evening8' };
		return (await person.ask('POST', '/api/v1/auth/change-password', passwords)).status;
	};
	// The faked clock stands still meanwhile, so all attempts fall into the same moment. Five are
	// answered with 401, the sixth with 429.
	for (let i = 0; i < 5; i++) expect(await attempt()).toBe(401);
	expect(await attempt()).toBe(429);
	// A little over a minute later the attempt is judged by its password again: 401, no longer
	// 429.
	vi.setSystemTime(Date.now() + 61_000);
	expect(await attempt()).toBe(401);
});

test('an account goes 30 days after the first request, unless its owner stays', async () => {
	vi.useFakeTimers({ toFake: ['Date'] });
	const now = Date.now();
	const person = await freshPerson();
	const me = '/api/v1/users/me';
	const request = () => person.ask('POST', `${me}/request-deletion`, { reason: null });

	const first = await request();
	vi.setSystemTime(now + 60_000);
	// Asking again a minute later gives the very same answer, so the date does not move. Only
	// cancelling clears it, and the request after that counts anew.
	expect((await request()).body).toEqual(first.body);
	await person.ask('POST', `${me}/cancel-deletion`);
	expect((await person.ask('GET', `${me}/deletion-status`)).body.pending).toBe(false);

	const { scheduled_for } = (await request()).body;
	const due = Date.parse(scheduled_for);
	// Tries both sides of the limit: one second before the date the account still opens, at the
	// exact moment it is gone.
	vi.setSystemTime(due - 1000);
	expect((await signIn(person.username, person.password)).status).toBe(200);
	vi.setSystemTime(due);
	expect((await signIn(person.username, person.password)).status).toBe(401);
});

test('a visitor tries one thought, and whoever signs in first claims it', async () => {
	const form = new FormData();
	form.set('mode', 'text');
	form.set('text', 'Call Maja about the menus tomorrow');
	const answer = await backend.request('/api/v1/try-it-out', { method: 'POST', body: form });
	const { temp_id, atoms } = JSON.parse(await answer.text());
	expect(atoms).toMatchObject([{ atom_type: 'task', title: 'Call Maja about the menus tomorrow' }]);

	const [person, late] = [await freshPerson(), await freshPerson()];
	const claim = '/api/v1/try-it-out/claim';
	// An attempt without a sign-in does not use up the thought. The first person to claim it gets
	// it, and for the next one it no longer exists.
	expect((await ask('POST', claim, { temp_id })).status).toBe(401);
	expect((await person.ask('POST', claim, { temp_id })).status).toBe(200);
	expect((await late.ask('POST', claim, { temp_id })).status).toBe(404);
	const { body: found } = await person.ask('GET', '/api/v1/search/?q=menus&type_filter=atom');
	expect(found.results).toMatchObject([{ title: atoms[0].title }]);
});

// Both recordings consist of zeros, so the size alone makes the difference: no bytes at all give
// 422, four million give 413.
test.each([
	['silence', 0, 422],
	['a long speech', 4_000_000, 413]
])('the try-out refuses %s', async (_name, size, status) => {
	const form = new FormData();
	form.set('mode', 'voice');
	form.set('audio', new File([new Uint8Array(size)], 'capture.webm'));
	const answer = await backend.request('/api/v1/try-it-out', { method: 'POST', body: form });
	expect(answer.status).toBe(status);
});
