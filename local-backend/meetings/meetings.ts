import { Hono } from 'hono';
import type { CallIdentity } from '../../src/lib/calls/call-identity.ts';
import {
	addContact,
	contactNamed,
	contactsOf,
	contactTable,
	linkContact,
	linkedUserId
} from '../organisation/contacts.ts';
import { sampleProject, seesProject } from '../organisation/projects.ts';
import { jsonBody, trimmed } from '../request.ts';
import { searchable } from '../search.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { teamsOf, teamTable } from '../organisation/teams.ts';
import { onNewOrganisation, onNewPerson, Table, type Person } from '../world.ts';

export type Meeting = {
	id: number;
	name: string;
	description: string;
	date: string;
	user_id: number;
	team_id: number | null;
	project_id: number | null;
	/** Only a recorded call asks whom it was with */
	is_call: boolean;
	with: { name: string; contact_id?: number; team_id?: number } | null;
};

export const meetingTable = new Table<Meeting>('meetings', { project_id: null });

export const hasRecording = (meeting: Meeting) => meeting.is_call;

export const meetingSummary = ({ is_call: _call, with: _with, ...meeting }: Meeting) => meeting;

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3600_000).toISOString();

onNewPerson((person) =>
	meetingTable.add({
		name: 'Recorded call',
		description: 'Prices for the printed menus and a delivery before the opening.',
		date: hoursAgo(3),
		user_id: person.id,
		team_id: null,
		project_id: null,
		is_call: true,
		with: null
	})
);

onNewOrganisation((founder) => {
	const project = sampleProject(founder);
	const kickoff = meetingTable.add({
		name: 'Website relaunch kickoff',
		description:
			'Scope, budget and the first milestones for the new coffee shop site. We agreed on opening with the menu page. Ask the printer for the old drawings.',
		date: hoursAgo(50),
		user_id: founder.id,
		team_id: project.team_id,
		project_id: project.id,
		is_call: false,
		with: null
	});
	linkContact(contactNamed(founder, 'Maja Holm'), {
		target_type: 'meeting',
		target_id: kickoff.id,
		relationship_type: 'attended',
		confidence: 0.94
	});
});

function callIdentity(meeting: Meeting): CallIdentity {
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

/** Its owner, the people of its team and of its project, and whoever the recorded call was with. */
export function maySee(person: Person, meeting: Meeting): boolean {
	if (meeting.user_id === person.id) return true;
	const { team_id, shared_user_id } = callIdentity(meeting);
	return (
		shared_user_id === person.id ||
		seesProject(person, meeting.project_id) ||
		teamsOf(person).some((team) => team.id === meeting.team_id || team.id === team_id)
	);
}

searchable((person) =>
	meetingTable
		.list((meeting) => maySee(person, meeting))
		.map((meeting) => ({
			id: `meeting_${meeting.id}`,
			type: 'meeting',
			title: meeting.name,
			content: [callIdentity(meeting).display_name, meeting.description].filter(Boolean).join(': '),
			metadata: { created_at: meeting.date }
		}))
);

export const meetings = new Hono<Signed>();

meetings.get('/api/v1/meetings/:id/call-identity', signedIn, (c) => {
	const meeting = meetingTable.get(c.req.param('id'));
	if (!meeting || !maySee(c.get('person'), meeting))
		return c.json({ detail: 'No such meeting' }, 404);
	return c.json(callIdentity(meeting));
});

meetings.post('/api/v1/meetings/:id/call-identity', signedIn, async (c) => {
	const person = c.get('person');
	const meeting = meetingTable.get(c.req.param('id'));
	if (!meeting || !maySee(person, meeting)) return c.json({ detail: 'No such meeting' }, 404);
	if (meeting.user_id !== person.id)
		return c.json({ detail: 'Only the owner of the recording can change this' }, 403);
	if (!meeting.is_call) return c.json({ detail: 'This meeting is not a recorded call' }, 422);

	const pick = await jsonBody(c);
	const name = trimmed(pick.name);
	const given = [pick.contact_id, pick.team_id, pick.name].filter((value) => value != null);
	if (given.length !== 1)
		return c.json({ detail: 'Choose one contact, one team or one name' }, 422);
	if (pick.contact_id != null) {
		const contact = contactsOf(person).find(({ id }) => id === Number(pick.contact_id));
		if (!contact) return c.json({ detail: 'No such contact' }, 422);
		meeting.with = { name: contact.name, contact_id: contact.id };
	} else if (pick.team_id != null) {
		const team = teamsOf(person).find(({ id }) => id === Number(pick.team_id));
		if (!team) return c.json({ detail: 'No such team' }, 422);
		meeting.with = { name: team.name, team_id: team.id };
	} else {
		if (!name || name.length > 100)
			return c.json({ detail: 'A name has 1 to 100 characters' }, 422);
		const contact = pick.create_contact === true ? addContact(person, { name }) : undefined;
		meeting.with = { name, contact_id: contact?.id };
	}
	return c.json(callIdentity(meeting));
});
