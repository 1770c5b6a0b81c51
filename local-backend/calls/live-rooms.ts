import { randomUUID } from 'node:crypto';
import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { hasRecording, meetingFor, roomNameOf } from '../meetings/meetings.ts';
import { bodyOf, refuse } from '../request.ts';
import { fullName } from '../world.ts';
import { identityOf } from './calls.ts';
import { guestName, noteGuest, readInvite } from './guests.ts';
import { inviteTo } from './media.ts';

/** Rooms in which the people of a meeting, and its guests, see and hear each other. */
export const liveRooms = new Hono<Signed>();

liveRooms.post('/api/v1/meetings/:id/live', signedIn, (c) => {
	const person = c.get('person');
	const meeting = meetingFor(person, c.req.param('id'));
	if (hasRecording(meeting)) return refuse(404, 'This meeting is over.');
	const [room, identity] = [roomNameOf(meeting), identityOf(person)];
	return c.json(inviteTo(c, { room, identity, name: fullName(person) }));
});

liveRooms.post('/api/v1/meetings/live/guest', async (c) => {
	const { invite_token, display_name: name } = await bodyOf(
		c,
		v.object({ invite_token: v.string(), display_name: guestName })
	);
	const { meeting, live } = readInvite(invite_token) ?? refuse(401, 'This invite is not valid.');
	if (!live || hasRecording(meeting)) return refuse(404, 'This meeting has no live room.');
	noteGuest(meeting, name);
	return c.json(
		inviteTo(c, { room: roomNameOf(meeting), identity: `guest-${randomUUID()}`, name })
	);
});
