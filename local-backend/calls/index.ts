import { Hono, type Context } from 'hono';
import * as v from 'valibot';
import type { Call } from '../../src/lib/calls/call.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { contactOf, linkedUserId } from '../organisation/contacts.ts';
import { bodyOf, refuse } from '../request.ts';
import { fullName, people, type Person } from '../world.ts';
import { keepContact, knownName, suggestionFor } from './acquaintance.ts';
import {
	answer,
	callOf,
	callRecord,
	callsOf,
	enter,
	hangUp,
	identityOf,
	otherIn,
	place,
	report,
	roomOf,
	type CallRow
} from './calls.ts';
import { guests } from './guests.ts';
import { jitsi } from './jitsi.ts';
import { liveRooms } from './live-rooms.ts';
import { inviteTo, media } from './media.ts';

/** How recently somebody must have asked for calls to count as having heard the ring */
const LISTENING_MS = 10_000;
const listenedAt = new Map<number, number>();
const listens = ({ id }: Person) => Date.now() - (listenedAt.get(id) ?? 0) < LISTENING_MS;

const device = v.pipe(v.string(), v.trim(), v.minLength(1), v.maxLength(100));
const fromDevice = v.object({ device_id: device });

function recordFor(c: Context<Signed>, call: CallRow): Call {
	const person = c.get('person');
	return callRecord(call, person, knownName(person, otherIn(call, person)));
}

function withRoom(c: Context<Signed>, call: CallRow): Call {
	const person = c.get('person');
	const admission = { room: roomOf(call), identity: identityOf(person), name: fullName(person) };
	return { ...recordFor(c, call), ...inviteTo(c, admission) };
}

/** Calls between two people with accounts, live rooms for meetings, and the guests of those. */
export const calls: Hono<Signed> = new Hono<Signed>()
	.route('/', media)
	.route('/', liveRooms)
	.route('/', guests)
	.route('/', jitsi);

calls.post('/api/v1/calls', signedIn, async (c) => {
	const person = c.get('person');
	const wanted = await bodyOf(c, v.object({ contact_id: v.number(), device_id: device }));
	const contact = contactOf(person, wanted.contact_id);
	const callee = people.get(linkedUserId(contact) ?? 0);
	if (!callee)
		return refuse(422, `${contact.name} isn't on Quillora yet, so you can't call them here.`);
	const call = withRoom(c, place(person, callee, wanted.device_id));
	if (call.status === 'ringing') call.rang_devices = listens(callee) ? 1 : 0;
	return c.json(call, 201);
});

calls.get('/api/v1/calls/incoming', signedIn, (c) => {
	const person = c.get('person');
	listenedAt.set(person.id, Date.now());
	const ringing = callsOf(person, 'ringing').filter(({ callee }) => callee.id === person.id);
	return c.json(ringing.map((call) => recordFor(c, call)));
});

calls.get('/api/v1/calls/live', signedIn, (c) =>
	c.json(callsOf(c.get('person'), 'accepted').map((call) => recordFor(c, call)))
);

function named(c: Context<Signed>) {
	const person = c.get('person');
	// Whoever is in a call hears of the next one right after it
	listenedAt.set(person.id, Date.now());
	return callOf(person, c.req.param('id'));
}

calls.get('/api/v1/calls/:id', signedIn, (c) => c.json(recordFor(c, named(c))));

calls.post('/api/v1/calls/:id/answer', signedIn, async (c) => {
	const { device_id } = await bodyOf(c, fromDevice);
	const call = named(c);
	answer(call, c.get('person'), device_id);
	return c.json(withRoom(c, call));
});

for (const way of ['rejoin', 'transfer'])
	calls.post(`/api/v1/calls/:id/${way}`, signedIn, async (c) => {
		const { device_id } = await bodyOf(c, fromDevice);
		const call = named(c);
		enter(call, c.get('person'), device_id, way === 'transfer');
		return c.json(withRoom(c, call));
	});

calls.post('/api/v1/calls/:id/hangup', signedIn, async (c) => {
	const { reason, device_id } = await bodyOf(
		c,
		v.object({
			reason: v.nullish(v.pipe(v.string(), v.maxLength(64))),
			device_id: v.nullish(device)
		})
	);
	const call = named(c);
	hangUp(call, c.get('person'), reason ?? undefined, device_id ?? undefined);
	return c.json(recordFor(c, call));
});

calls.post('/api/v1/calls/:id/state', signedIn, async (c) => {
	const switched = v.nullish(v.boolean());
	const { device_id, ...change } = await bodyOf(
		c,
		v.object({ device_id: device, muted: switched, video: switched })
	);
	const call = named(c);
	report(call, c.get('person'), device_id, change);
	return c.json(recordFor(c, call));
});

calls.get('/api/v1/calls/:id/contact-suggestion', signedIn, (c) =>
	c.json(suggestionFor(c.get('person'), otherIn(named(c), c.get('person'))))
);

calls.post('/api/v1/calls/:id/contact-suggestion', signedIn, (c) => {
	keepContact(c.get('person'), otherIn(named(c), c.get('person')));
	return c.json({});
});
