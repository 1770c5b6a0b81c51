/*
 * Tells who was on the other side of a recorded call, and lets that be chosen. The choice is kept
 * in the meeting's with field, which is replaced as a whole, so choosing a team also removes an
 * earlier contact. Both routes answer with the same record, built anew from the current contact
 * and team.
 */
import { Hono } from 'hono';
import type { CallIdentity } from '../../src/lib/calls/identity/call-identity.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { addContact, contactsOf, contactTable, linkedUserId } from '../organisation/contacts.ts';
import { teamsOf, teamTable } from '../organisation/teams.ts';
import { jsonBody, refuse, trimmed } from '../request.ts';
import { meetingFor, ownMeeting, type MeetingRow } from './meetings.ts';

export function callIdentity(meeting: MeetingRow): CallIdentity {
	// The rows are looked up on each call, so a renamed contact appears under its new name. The
	// name stored with the meeting serves when neither row is found.
	const contact = contactTable.get(meeting.with?.contact_id ?? 0);
	const team = teamTable.get(meeting.with?.team_id ?? 0);
	return {
		applicable: meeting.is_call,
		display_name: contact?.name ?? team?.name ?? meeting.with?.name ?? null,
		contact_id: contact?.id ?? null,
		contact_name: contact?.name ?? null,
		team_id: team?.id ?? null,
		team_name: team?.name ?? null,
		shared_user_id: contact ? linkedUserId(contact) : null
	};
}

export const callIdentities = new Hono<Signed>();

callIdentities.get('/api/v1/meetings/:id/call-identity', signedIn, (c) =>
	c.json(callIdentity(meetingFor(c.get('person'), c.req.param('id'))))
);

callIdentities.post('/api/v1/meetings/:id/call-identity', signedIn, async (c) => {
	const person = c.get('person');
	const meeting = ownMeeting(person, c.req.param('id'));
	if (!meeting.is_call) refuse(422, 'This meeting is not a recorded call');

	const pick = await jsonBody(c);
	const name = trimmed(pick.name);
	// Null and undefined count as not given, but an empty string does: { contact_id: 3, team_id:
	// null } is one choice, and { name: '' } gets past this check to fail at the length below.
	const given = [pick.contact_id, pick.team_id, pick.name].filter((value) => value != null);
	if (given.length !== 1) refuse(422, 'Choose one contact, one team or one name');
	if (pick.contact_id != null) {
		// Searches only what this person has, so the id of somebody else's contact is refused like
		// one that does not exist.
		const contact = contactsOf(person).find(({ id }) => id === Number(pick.contact_id));
		if (!contact) return refuse(422, 'No such contact');
		meeting.with = { name: contact.name, contact_id: contact.id };
	} else if (pick.team_id != null) {
		const team = teamsOf(person).find(({ id }) => id === Number(pick.team_id));
		if (!team) return refuse(422, 'No such team');
		meeting.with = { name: team.name, team_id: team.id };
	} else {
		if (!name || name.length > 100) refuse(422, 'A name has 1 to 100 characters');
		// Only a literal true makes a contact. Otherwise the name stands alone and contact_id
		// stays undefined.
		const contact = pick.create_contact === true ? addContact(person, { name }) : undefined;
		meeting.with = { name, contact_id: contact?.id };
	}
	return c.json(callIdentity(meeting));
});
