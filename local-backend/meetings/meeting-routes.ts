import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { manifestFor, playbackFor } from '../media/recordings.ts';
import { mediaTable } from '../media/media.ts';
import { contactOf } from '../organisation/contacts.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { teamOf } from '../organisation/teams.ts';
import { bodyOf, filled } from '../request.ts';
import type { Person } from '../world.ts';
import { fileAway } from './folders.ts';
import {
	addMeeting,
	mediaOf,
	meetingFor,
	meetingSummary,
	meetingTable,
	ownMeeting,
	touch,
	visibleTo,
	type MeetingRow
} from './meetings.ts';
import { meetingRecord } from './record.ts';
import { dropWriteUp } from './write-ups.ts';

export const meetingRoutes = new Hono<Signed>();

/** What somebody finds in their lists. */
export function listedFor(person: Person): MeetingRow[] {
	const isVisible = visibleTo(person);
	return meetingTable
		.list((meeting) => isVisible(meeting) && !meeting.hidden_by.includes(person.id))
		.sort((a, b) => Date.parse(b.date) - Date.parse(a.date) || b.id - a.id);
}

meetingRoutes.get('/api/v1/meetings', signedIn, (c) => {
	const { team_id, folder_id } = c.req.query();
	const found = listedFor(c.get('person')).filter(
		(meeting) =>
			(!team_id || meeting.team_id === Number(team_id)) &&
			(!folder_id || meeting.folder_id === Number(folder_id))
	);
	return c.json(found.map(meetingSummary));
});

const optionalId = v.optional(v.nullable(v.number()), null);

meetingRoutes.post('/api/v1/meetings', signedIn, async (c) => {
	const person = c.get('person');
	const input = await bodyOf(
		c,
		v.object({
			name: filled('A meeting needs a name'),
			status: v.literal('awaiting_recording'),
			team_id: optionalId,
			project_id: optionalId
		})
	);
	const { name, team_id, project_id } = input;
	if (team_id !== null) teamOf(person, team_id);
	if (project_id !== null) openProjectFor(person, project_id);
	const meeting = addMeeting(person, { name, team_id, project_id, state: 'awaiting_recording' });
	return c.json(meetingRecord(meeting, person), 201);
});

meetingRoutes.get('/api/v1/meetings/hidden', signedIn, (c) => {
	const person = c.get('person');
	const isVisible = visibleTo(person);
	const hidden = meetingTable.list(
		(meeting) => meeting.hidden_by.includes(person.id) && isVisible(meeting)
	);
	return c.json(hidden.reverse().map(meetingSummary));
});

const address = '/api/v1/meetings/:id';

meetingRoutes.get(address, signedIn, (c) => {
	const person = c.get('person');
	return c.json(meetingRecord(meetingFor(person, c.req.param('id')), person));
});

const changes = v.object({
	name: v.optional(v.string()),
	description: v.optional(v.string()),
	team_id: v.optional(v.nullable(v.number())),
	attendee_contact_ids: v.optional(v.array(v.number()))
});

meetingRoutes.put(address, signedIn, async (c) => {
	const person = c.get('person');
	const meeting = ownMeeting(person, c.req.param('id'));
	const change = await bodyOf(c, changes);
	// Nobody shares with a team they don't belong to
	if (change.team_id != null && change.team_id !== meeting.team_id) teamOf(person, change.team_id);
	for (const id of change.attendee_contact_ids ?? [])
		if (!meeting.attendee_contact_ids.includes(id)) contactOf(person, id);
	const moves = change.team_id !== undefined && change.team_id !== meeting.team_id;
	Object.assign(meeting, change);
	// Its folder belongs to those who had it before
	if (moves && meeting.folder_id !== null) fileAway(meeting);
	touch(meeting);
	return c.json(meetingRecord(meeting, person));
});

meetingRoutes.delete(address, signedIn, (c) => {
	const meeting = ownMeeting(c.get('person'), c.req.param('id'));
	dropWriteUp(meeting);
	if (meeting.media_id !== null) mediaTable.remove(meeting.media_id);
	meetingTable.remove(meeting.id);
	return c.body(null, 204);
});

const without = (people: number[], { id }: Person) => people.filter((one) => one !== id);
const including = (people: number[], person: Person) => [...without(people, person), person.id];

meetingRoutes.put(`${address}/hidden`, signedIn, (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	meeting.hidden_by = including(meeting.hidden_by, c.get('person'));
	return c.body(null, 204);
});

meetingRoutes.delete(`${address}/hidden`, signedIn, (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	meeting.hidden_by = without(meeting.hidden_by, c.get('person'));
	return c.body(null, 204);
});

meetingRoutes.patch(`${address}/mark-read`, signedIn, (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	meeting.read_by = including(meeting.read_by, c.get('person'));
	return c.body(null, 204);
});

meetingRoutes.put(`${address}/quality-review-permission`, signedIn, async (c) => {
	const meeting = ownMeeting(c.get('person'), c.req.param('id'));
	const { allowed } = await bodyOf(c, v.object({ allowed: v.boolean() }));
	meeting.quality_review_allowed = allowed;
	return c.json({ allowed });
});

meetingRoutes.get(`${address}/playback`, signedIn, (c) => {
	const person = c.get('person');
	return c.json(playbackFor(mediaOf(meetingFor(person, c.req.param('id'))), person));
});

meetingRoutes.get(`${address}/tracks`, signedIn, (c) => {
	const person = c.get('person');
	const meeting = meetingFor(person, c.req.param('id'));
	return c.json(manifestFor(meeting, mediaOf(meeting), person));
});
