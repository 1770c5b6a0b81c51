import { Hono } from 'hono';
import * as v from 'valibot';
import type { GuestRecap, InvitePreview } from '../../src/lib/calls/live/guest.ts';
import type { Signed } from '../accounts/sessions.ts';
import { sendMail } from '../mail.ts';
import { maySee, meetingTable, type MeetingRow } from '../meetings/meetings.ts';
import { speakerName, writeUpOf, type WriteUp } from '../meetings/write-ups.ts';
import { bodyOf, refuse } from '../request.ts';
import { Table } from '../store.ts';
import { fullName, people } from '../world.ts';
import { Tickets } from '../accounts/tickets.ts';

const DAY = 24 * 3600;

/** Whoever holds the link may come to the meeting; `live` says whether into its live room. */
const invites = new Tickets<{ meeting_id: number; live: boolean }>('invite');
/** A recap belongs to one person, known by their address */
const recaps = new Tickets<{ meeting_id: number; email: string }>('recap');

const guestTable = new Table<{
	id: number;
	meeting_id: number;
	name: string;
	email: string | null;
}>('guests');

export const guestName = v.pipe(v.string(), v.trim(), v.nonEmpty('Enter a name'), v.maxLength(100));

/** Somebody who comes back, or tries twice, is still one guest. */
export function noteGuest({ id }: MeetingRow, name: string, email: string | null = null) {
	const [known] = guestTable.list(
		(guest) =>
			guest.meeting_id === id &&
			guest.name === name &&
			(!email || !guest.email || guest.email === email)
	);
	if (!known) guestTable.add({ meeting_id: id, name, email });
	else if (email) known.email = email;
}

function participantsOf(meeting: MeetingRow): (string | null)[] {
	const members = people.list((person) => person.verified && maySee(person, meeting));
	const guests = guestTable.list((guest) => guest.meeting_id === meeting.id);
	return [...members, ...guests].map(({ email }) => email?.toLowerCase() ?? null);
}

export function readInvite(token: string): { meeting: MeetingRow; live: boolean } | undefined {
	const invite = invites.valid(token);
	const meeting = meetingTable.get(invite?.meeting_id ?? 0);
	return meeting && { meeting, live: invite!.live };
}

const recapPath = (meeting: MeetingRow, email: string, seconds = 7 * DAY) =>
	`/guest/claim/${recaps.issue({ meeting_id: meeting.id, email }, seconds)}`;

/** The page of a recap shows plain text. */
const withoutMarks = (markdown: string) => markdown.replace(/^#+ |\*\*/gm, '');

const transcriptText = (writeUp: WriteUp) =>
	writeUp.segments
		.map(({ speaker, text }) => [speakerName(writeUp, speaker), text].filter(Boolean).join(': '))
		.join('\n');

/** People who come to a meeting, or read what became of it, by a link in place of an account. */
export const guests = new Hono<Signed>();

guests.get('/api/v1/guest/invite/preview', (c) => {
	const { meeting } =
		readInvite(c.req.query('invite') ?? '') ?? refuse(401, 'This invite is not valid.');
	const host = people.get(meeting.user_id);
	return c.json({
		meeting_name: meeting.name,
		inviter_name: host && fullName(host)
	} satisfies InvitePreview);
});

guests.get('/api/v1/guest/claim/:token', (c) => {
	const recap = recaps.valid(c.req.param('token'));
	const meeting = meetingTable.get(recap?.meeting_id ?? 0);
	if (!recap || !meeting) return refuse(401, 'This link has expired.');
	const participants = participantsOf(meeting);
	if (!participants.includes(recap.email)) return refuse(403, 'You did not take part.');
	const writeUp = writeUpOf(meeting);
	return c.json({
		meeting_name: meeting.name,
		meeting_date: meeting.date,
		participant_count: participants.length,
		summary: writeUp ? withoutMarks(writeUp.summary) : meeting.description,
		action_items: writeUp?.points.map(({ description: title }) => ({ title })),
		transcript: writeUp && transcriptText(writeUp)
	} satisfies GuestRecap);
});

/** Answers the same whoever asks, so that nobody learns who took part. */
guests.post('/api/v1/guest/request-magic-link-by-token', async (c) => {
	const { token, guest_email: email } = await bodyOf(
		c,
		v.object({ token: v.string(), guest_email: v.pipe(v.string(), v.trim(), v.toLowerCase()) })
	);
	const meeting = meetingTable.get(recaps.read(token)?.claims.meeting_id ?? 0);
	if (meeting && participantsOf(meeting).includes(email))
		sendMail(email, `Your recap of ${meeting.name}`, recapPath(meeting, email));
	return c.json({});
});

/** The links that a meeting's host would send, for trying them out. */
guests.post('/local/guest-links', async (c) => {
	const wanted = await bodyOf(
		c,
		v.object({
			meeting_id: v.number(),
			live: v.optional(v.boolean(), true),
			expired: v.optional(v.boolean(), false)
		})
	);
	const meeting = meetingTable.get(wanted.meeting_id) ?? refuse(404, 'No such meeting');
	const seconds = wanted.expired ? -1 : DAY;
	const invite = invites.issue({ meeting_id: meeting.id, live: wanted.live }, seconds);
	const host = people.get(meeting.user_id)?.email?.toLowerCase() ?? '';
	return c.json({
		invite: `/guest/join?invite=${invite}`,
		recap: recapPath(meeting, host, seconds)
	});
});
