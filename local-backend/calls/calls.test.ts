// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshPerson } from '../test-person.ts';

// Only the date is faked. Timers stay real, so requests that wait for something still finish.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }));
afterEach(() => void vi.useRealTimers());

/**
 * Moves the clock without setting off any timer, so a call that has run out must show it at the
 * next request.
 */
const pass = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);

type Side = Awaited<ReturnType<typeof freshPerson>>;

/**
 * Ann calls Ben, and nobody has answered yet. She keeps him as "Benny", so that a test can tell
 * the name in her contacts from his own. `place` makes the same call again from the same laptop,
 * and `act` and `seenBy` stay bound to the first call.
 */
async function ring() {
	const [ann, ben] = [
		await freshPerson({ first_name: 'Ann', last_name: 'Lee' }),
		await freshPerson({ first_name: 'Ben', last_name: 'Oak' })
	];
	const contact = await ann.ask('POST', '/api/v1/contacts', { name: 'Benny', email: ben.email });
	const place = () =>
		ann.ask('POST', '/api/v1/calls', { contact_id: contact.body.id, device_id: 'ann-laptop' });
	const { body: call } = await place();
	const act = (who: Side, what: string, device_id: string, more = {}) =>
		who.ask('POST', `/api/v1/calls/${call.id}/${what}`, { device_id, ...more });
	const seenBy = async (who: Side) => (await who.ask('GET', `/api/v1/calls/${call.id}`)).body;
	return { ann, ben, call, act, seenBy, place };
}

/**
 * The same two, once Ben has answered on his phone. `call` is still the state from the ringing,
 * `answered` the one after it.
 */
async function talk() {
	const ringing = await ring();
	const { body: answered } = await ringing.act(ringing.ben, 'answer', 'ben-phone');
	return { ...ringing, answered };
}

test('a call rings at the other person, and both get into the same room', async () => {
	const { ann, ben, call, act, place } = await ring();
	// No device has rung yet, because Ben's side hasn't asked for incoming calls.
	expect(call).toMatchObject({
		status: 'ringing',
		is_caller: true,
		other_party: 'Benny',
		rang_devices: 0,
		ws_url: 'ws://localhost'
	});
	const { body: incoming } = await ben.ask('GET', '/api/v1/calls/incoming');
	expect(incoming).toMatchObject([{ id: call.id, is_caller: false, other_party: 'Ann Lee' }]);
	expect((await ann.ask('GET', '/api/v1/calls/incoming')).body).toEqual([]);
	// Ben's look at his incoming calls has counted as one device that rang.
	expect((await place()).body.rang_devices).toBe(1);

	const { body: answered } = await act(ben, 'answer', 'ben-phone');
	expect(answered).toMatchObject({ status: 'accepted', active_device_id: 'ben-phone' });
	// The part of the token before the first dot is JSON in base64url, and its claims name the
	// room and who enters it.
	const roomIn = ({ token }: { token: string }) =>
		JSON.parse(Buffer.from(token.split('.')[0]!, 'base64url').toString()).claims;
	// Spreading Ann's claims means that everything except identity and name has to be equal, the
	// room included.
	expect(roomIn(answered)).toEqual({ ...roomIn(call), identity: `u${ben.id}`, name: 'Ben Oak' });
});

test.each([
	['the caller gives up', 'ann', undefined, 'ended'],
	['the caller closes the page', 'ann', 'page_left', 'ended'],
	['the other declines', 'ben', undefined, 'declined'],
	['the other declines on the lock screen', 'ben', 'declined_from_notification', 'declined']
] as const)('while it rings, %s', async (_, who, reason, status) => {
	// `both` keeps Ann and Ben under their names, so that the table can choose who hangs up.
	const { act, seenBy, ...both } = await ring();
	await act(both[who], 'hangup', `${who}-laptop`, { reason });
	for (const side of [both.ann, both.ben]) expect((await seenBy(side)).status).toBe(status);
	// Once it is over, however it ended, the call can't be answered any more.
	expect((await act(both.ben, 'answer', 'ben-phone')).status).toBe(409);
});

// Ringing lasts 30 seconds: at 29 it still rings, at 30 it is missed.
test('nobody answers for half a minute', async () => {
	const { ann, ben, seenBy } = await ring();
	pass(29);
	expect((await seenBy(ann)).status).toBe('ringing');
	pass(1);
	expect((await ben.ask('GET', '/api/v1/calls/incoming')).body).toEqual([]);
	expect((await seenBy(ann)).status).toBe('missed');
});

test.each([
	[undefined, 'ended'],
	['sdk_left', 'ended'],
	['media_setup_failed', 'failed'],
	['reconnect_failed', 'failed']
])('a hang-up with the reason %s leaves the call %s', async (reason, status) => {
	const { ann, ben, act, seenBy } = await talk();
	expect((await act(ann, 'hangup', 'ann-laptop', { reason })).status).toBe(200);
	expect((await seenBy(ben)).status).toBe(status);
	// Hanging up twice is no error, but there is no way back into a call that has ended.
	expect((await act(ann, 'hangup', 'ann-laptop')).status).toBe(200);
	expect((await act(ann, 'rejoin', 'ann-laptop')).status).toBe(409);
});

test('a reloaded page finds its call again, a closed one ends it', async () => {
	const { ann, ben, act, seenBy } = await talk();
	// Leaving the page doesn't end the call at once, since a reload looks the same at first.
	await act(ben, 'hangup', 'ben-phone', { reason: 'page_left' });
	pass(15);
	expect((await ben.ask('GET', '/api/v1/calls/live')).body).toHaveLength(1);
	expect((await act(ben, 'rejoin', 'ben-phone')).body).toHaveProperty('token');
	// That makes 30 seconds since the page was left, more than the call would have waited without
	// the rejoin.
	pass(15);
	expect((await seenBy(ann)).status).toBe('accepted');
	await act(ben, 'hangup', 'ben-phone', { reason: 'page_left' });
	// The call survived 15 seconds without the page and is over after 20, so the time to come back
	// ends somewhere between.
	pass(20);
	expect((await seenBy(ann)).status).toBe('ended');
});

test('a call that one side has lost fails once there was time to come back', async () => {
	const { ann, ben, seenBy } = await talk();
	// Both look every 34 seconds, and each look counts as a sign of life. The call goes on for 68
	// seconds, although a single silence may not last that long.
	for (let look = 0; look < 2; look++) {
		pass(34);
		for (const side of [ann, ben]) expect((await seenBy(side)).status).toBe('accepted');
	}
	// From here only Ann looks. Ben has been silent for 34 seconds, which is still allowed, and
	// then for 36, which is too long.
	pass(34);
	expect((await seenBy(ann)).status).toBe('accepted');
	pass(2);
	expect((await seenBy(ann)).status).toBe('failed');
	expect((await ben.ask('GET', '/api/v1/calls/live')).body).toEqual([]);
});

test('one device at a time carries the call', async () => {
	const { ann, ben, act, seenBy } = await talk();
	await act(ben, 'state', 'ben-phone', { muted: true, video: true });
	expect(await seenBy(ann)).toMatchObject({ other_video: true, self_muted: false });
	// Answering again on the same device is fine, as after a lost response. Another device is
	// refused and has to ask for a transfer.
	expect((await act(ben, 'answer', 'ben-phone')).status).toBe(200);
	expect((await act(ben, 'answer', 'ben-laptop')).status).toBe(409);
	expect((await act(ben, 'rejoin', 'ben-laptop')).body.detail.code).toBe('call_moved');

	// The call moves with its microphone still muted but its camera off, although the phone had it
	// on.
	expect((await act(ben, 'transfer', 'ben-laptop')).body).toMatchObject({
		active_device_id: 'ben-laptop',
		self_muted: true,
		self_video: false,
		answered_at: expect.any(String)
	});
	// The old device can't end or change the call any longer, so a page left open there does no
	// harm.
	for (const what of ['hangup', 'rejoin', 'state'])
		expect(await act(ben, what, 'ben-phone')).toMatchObject({
			status: 409,
			body: { detail: { code: 'call_moved' } }
		});
	// Ben's move leaves Ann's side on her own laptop.
	expect(await seenBy(ann)).toMatchObject({ status: 'accepted', active_device_id: 'ann-laptop' });
});

test('who calls back while it rings or runs takes the call', async () => {
	// The server has run for longer than anybody in a call may be silent
	pass(90);
	const { ann, ben, call, seenBy, place } = await ring();
	// Calling again while it rings gives the same call, not a second one.
	expect((await place()).body).toMatchObject({ id: call.id, status: 'ringing' });
	const { body: contact } = await ben.ask('POST', '/api/v1/contacts', {
		name: 'Ann',
		email: ann.email
	});
	const wanted = { contact_id: contact.id, device_id: 'ben-phone' };
	// Ben's own call to Ann counts as his answer: he gets her call, accepted, and isn't its
	// caller.
	expect((await ben.ask('POST', '/api/v1/calls', wanted)).body).toMatchObject({
		id: call.id,
		status: 'accepted',
		is_caller: false
	});
	expect((await seenBy(ann)).status).toBe('accepted');
	expect((await place()).body).toMatchObject({ id: call.id, status: 'accepted', is_caller: true });
});

test('strangers stay outside, and so do people without an account', async () => {
	const { ann, call } = await ring();
	const stranger = await freshPerson();
	// The answer is 404, as for a call that doesn't exist, so a stranger doesn't learn that there
	// is one.
	for (const what of ['answer', 'rejoin', 'transfer', 'hangup'])
		expect(
			await stranger.ask('POST', `/api/v1/calls/${call.id}/${what}`, { device_id: 'd' })
		).toMatchObject({ status: 404 });
	// This contact has no email, so there is no account to ring, and the refusal names the
	// contact.
	const { body: contact } = await ann.ask('POST', '/api/v1/contacts', { name: 'Oma' });
	expect(
		await ann.ask('POST', '/api/v1/calls', { contact_id: contact.id, device_id: 'd' })
	).toMatchObject({ status: 422, body: { detail: expect.stringContaining('Oma') } });
});

test('a reason that is too long is refused before the call is looked up', async () => {
	const ann = await freshPerson();
	const hangUp = (reason: string) => ann.ask('POST', '/api/v1/calls/-1/hangup', { reason });
	// No call has the number -1, so a 404 shows that the reason passed. At 65 characters it is
	// refused first, at 64 it still fits.
	expect((await hangUp('x'.repeat(65))).status).toBe(422);
	expect((await hangUp('x'.repeat(64))).status).toBe(404);
});

test.each([undefined, 'ann lee'])('a caller becomes a contact; known before: %s', async (known) => {
	const { ann, ben, call } = await ring();
	// The known contact differs from Ann's name in case and has no email, so it has to be
	// recognized by name alone.
	if (known) await ben.ask('POST', '/api/v1/contacts', { name: known });
	const address = `/api/v1/calls/${call.id}/contact-suggestion`;
	expect((await ben.ask('GET', address)).body).toEqual({
		suggested: true,
		display_name: 'Ann Lee',
		existing_contact_name: known ?? null
	});
	await ben.ask('POST', address, {});
	// Sent twice on purpose: the list below has to hold exactly one contact.
	await ben.ask('POST', address, {});
	const { body: contacts } = await ben.ask('GET', '/api/v1/contacts?q=ann%20lee');
	// A contact that was known keeps its spelling and is only linked to Ann's account.
	expect(contacts).toMatchObject([{ name: known ?? 'Ann Lee', linked_user_id: ann.id }]);
	// Ann gets no suggestion either, since `ring` gave her a contact with Ben's email.
	for (const side of [ann, ben])
		expect((await side.ask('GET', address)).body.suggested).toBe(false);
});
