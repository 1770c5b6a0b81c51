import { Hono, type Context } from 'hono';
import { html } from 'hono/html';
import * as v from 'valibot';
import type { JitsiRoomLink } from '../../src/lib/calls/live/guest.ts';
import { bearer, personOfToken, signedIn, type Signed } from '../accounts/sessions.ts';
import { maySee, meetingTable, roomNameOf } from '../meetings/meetings.ts';
import { bodyOf, refuse } from '../request.ts';
import { fullName } from '../world.ts';
import { guestName, noteGuest, readInvite } from './guests.ts';
import { Tickets } from '../accounts/tickets.ts';

type Seat = { room: string; name: string; moderator: boolean };
const seats = new Tickets<Seat>('seat');
const SEAT_SECONDS = 2 * 3600;

const roomName = v.pipe(v.string(), v.trim(), v.nonEmpty('A room needs a name'), v.maxLength(200));

function roomLink(c: Context, seat: Seat): JitsiRoomLink {
	const { origin } = new URL(c.req.url);
	const pass = seats.issue(seat, SEAT_SECONDS);
	return { room_url: `${origin}/local/room/${encodeURIComponent(seat.room)}?jwt=${pass}` };
}

/** Video meetings by the name of a room, which a service of its own would hold. */
export const jitsi = new Hono<Signed>();

jitsi.get('/api/v1/jitsi/recording-availability', signedIn, (c) => c.json({ available: true }));

jitsi.post('/api/v1/jitsi/token', signedIn, async (c) => {
	const wanted = await bodyOf(
		c,
		v.object({ room: roomName, moderator: v.optional(v.boolean(), false) })
	);
	const name = fullName(c.get('person'));
	return c.json({ token: seats.issue({ ...wanted, name }, SEAT_SECONDS) });
});

jitsi.post('/api/v1/jitsi/token-from-invite', signedIn, async (c) => {
	const { invite_token } = await bodyOf(c, v.object({ invite_token: v.string() }));
	const { meeting } =
		readInvite(invite_token) ?? refuse(403, 'This invite link is invalid or expired.');
	const person = c.get('person');
	const moderator = meeting.user_id === person.id;
	return c.json(roomLink(c, { room: roomNameOf(meeting), name: fullName(person), moderator }));
});

jitsi.post('/api/v1/jitsi/guest-token', async (c) => {
	const guest = await bodyOf(
		c,
		v.object({
			guest_name: guestName,
			guest_email: v.optional(v.pipe(v.string(), v.trim(), v.toLowerCase())),
			invite_token: v.optional(v.string())
		})
	);
	if (!guest.invite_token) return refuse(400, 'Ask the host for an invite link.');
	const { meeting } =
		readInvite(guest.invite_token) ?? refuse(403, 'This invite link is invalid or expired.');
	noteGuest(meeting, guest.guest_name, guest.guest_email);
	return c.json(
		roomLink(c, { room: roomNameOf(meeting), name: guest.guest_name, moderator: false })
	);
});

/** Says whose a coming recording is. Nothing on this machine records rooms, so nothing is kept. */
jitsi.post('/api/v1/jitsi/recording/start', async (c) => {
	const { recording_id, auth_token, meeting_id } = await bodyOf(
		c,
		v.object({
			room: roomName,
			recording_id: v.pipe(v.string(), v.nonEmpty()),
			auth_token: v.nullish(v.string()),
			meeting_id: v.nullish(v.string())
		})
	);
	const token = auth_token || bearer(c.req.header('Authorization'));
	const person = token ? personOfToken(token) : undefined;
	if (token && !person) return refuse(401, 'Not authenticated');
	if (meeting_id) {
		const meeting = meetingTable.get(meeting_id);
		if (!person || !meeting || !maySee(person, meeting)) return refuse(404, 'No such meeting');
	}
	return c.json({ recording_id, user_id: person?.id ?? null });
});

/** Stands for the meeting page of the video service, with the script that the app brings to it. */
jitsi.get('/local/room/:name', (c) => {
	const seat = seats.valid(c.req.query('jwt') ?? '');
	const isAllowed = seat?.room === c.req.param('name');
	return c.html(
		html`<!doctype html>
			<html lang="en">
				<head>
					<meta charset="utf-8" />
					<meta name="viewport" content="width=device-width" />
					<title>${c.req.param('name')}</title>
					<style>
						:root {
							color-scheme: dark;
							font-family: system-ui, sans-serif;
						}
						main {
							min-height: 90vh;
							display: grid;
							place-content: center;
							padding: 1rem;
							text-align: center;
						}
					</style>
					<script src="/jitsi-custom-buttons.js" defer></script>
				</head>
				<body>
					<main id="react">
						<h1>${c.req.param('name')}</h1>
						<p>
							${
								isAllowed
									? `You are in as ${seat.name}${seat.moderator ? ', moderator' : ''}.`
									: 'This room needs a valid pass.'
							}
						</p>
						<p>This page stands for a video meeting, which this machine can't hold.</p>
					</main>
				</body>
			</html>`,
		isAllowed ? 200 : 403
	);
});
