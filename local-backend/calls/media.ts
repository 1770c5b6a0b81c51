import { Hono, type Context } from 'hono';
import type { LiveRoomInvite } from '../../src/lib/calls/live/live-room.ts';
import type { Signed } from '../accounts/sessions.ts';
import type { Admission } from './media/participant.ts';
import { MediaServer } from './media/server.ts';
import { Tickets } from '../accounts/tickets.ts';

/** Whoever lost the line joins anew with the same token, also late in a long meeting */
const ROOM_SECONDS = 8 * 3600;
const roomTickets = new Tickets<Admission>('room');

export const mediaServer = new MediaServer((token) => roomTickets.valid(token) ?? null);

/** What somebody needs to join a room; the media server shares the app's own address. */
export const inviteTo = (c: Context, admission: Admission): LiveRoomInvite => ({
	ws_url: `ws://${new URL(c.req.url).host}`,
	token: roomTickets.issue(admission, ROOM_SECONDS)
});

export const media = new Hono<Signed>();

for (const path of ['/rtc/validate', '/rtc/v1/validate'])
	media.get(path, (c) => {
		const status = mediaServer.validate(path, c.req.query('access_token') ?? '');
		return c.text(status === 200 ? 'success' : 'refused', status);
	});
