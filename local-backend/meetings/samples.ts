import { addMedia, type MediaRow } from '../media/media.ts';
import { writeUpSample } from '../media/processing.ts';
import { sampleFile } from '../media/sample-files.ts';
import { contactNamed, contactsOf, linkContact } from '../organisation/contacts.ts';
import { sampleProject } from '../organisation/projects.ts';
import { fullName, onNewOrganisation, onNewPerson, type Person } from '../world.ts';
import { addContract } from '../documents/contracts.ts';
import { makeTask } from './action-points.ts';
import { folderIn, teamPlace } from './folders.ts';
import { addMeeting, type MeetingRow } from './meetings.ts';
import { sign, writerNamed, writeUpFor } from './write-ups.ts';
import { writeMinutes } from './writing.ts';

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3600_000).toISOString();

type Recorded = Pick<MeetingRow, 'name'> & Partial<MeetingRow>;

function addRecorded(
	owner: Person,
	details: Recorded,
	recording: Pick<MediaRow, 'kind'> & Partial<MediaRow>,
	speakers: string[] = []
): MeetingRow {
	const meeting = addMeeting(owner, details);
	const media = addMedia({ meeting_id: meeting.id, language: 'en', duration: 120, ...recording });
	meeting.media_id = media.id;
	if (meeting.state !== 'completed') return meeting;
	writeUpFor(meeting).speakers = Object.fromEntries(
		speakers.map((name, position) => [`SPEAKER_0${position}`, name])
	);
	writeUpSample(meeting, media);
	return meeting;
}

function recordingOfTracks(person: Person): Pick<MediaRow, 'kind'> & Partial<MediaRow> {
	const own = { identity: `u${person.id}`, name: fullName(person) };
	const jonas = { identity: 'guest-jonas', name: 'Jonas Weber' };
	const track = (
		kind: 'camera' | 'screenshare',
		name: string,
		offset: number,
		duration: number
	) => ({
		kind,
		file: sampleFile(name),
		offset,
		duration
	});
	return {
		kind: 'video',
		filename: 'draft-review.mp4',
		file: sampleFile('mixed.mp4'),
		is_fragmented: true,
		conversation: 'review',
		tracks: [
			{ ...track('camera', 'anna.mp4', 0, 120), ...own },
			{ ...track('camera', 'jonas.mp4', 5, 115), ...jonas },
			{ ...track('screenshare', 'screen.mp4', 10, 10), ...own }
		]
	};
}

onNewPerson((person) => {
	const jonas = contactsOf(person).find(({ name }) => name === 'Jonas Weber');
	const attendee_contact_ids = jonas ? [jonas.id] : [];
	addMeeting(person, {
		name: 'Weekly check-in',
		description: 'What is new in the shop. Bring the list of holidays.',
		date: hoursAgo(1),
		state: 'awaiting_recording',
		attendee_contact_ids
	});
	addRecorded(
		person,
		{
			name: 'Recorded call',
			description: 'Prices for the printed menus and a delivery before the opening.',
			date: hoursAgo(3),
			is_call: true
		},
		{ kind: 'audio', filename: 'call.mp4', file: sampleFile('mixed.mp4'), conversation: 'menus' }
	);
	addRecorded(
		person,
		{
			name: 'Draft review',
			description: 'The second draft of the start page, on a shared screen.',
			date: hoursAgo(27),
			attendee_contact_ids
		},
		recordingOfTracks(person),
		[fullName(person), 'Jonas Weber']
	);
	addRecorded(
		person,
		{
			name: 'Planning round',
			description: 'The recording broke off halfway.',
			date: hoursAgo(30),
			state: 'failed',
			error: 'The recording could not be read to its end.'
		},
		{
			kind: 'video',
			filename: 'planning.mp4',
			file: sampleFile('meeting.mp4'),
			conversation: 'planning'
		}
	);
});

onNewOrganisation((founder) => {
	const project = sampleProject(founder);
	const maja = contactNamed(founder, 'Maja Holm');
	const kickoff = addRecorded(
		founder,
		{
			name: 'Website relaunch kickoff',
			description:
				'Scope, budget and the first milestones for the new coffee shop site. We agreed on opening with the menu page. Ask the printer for the old drawings.',
			date: hoursAgo(50),
			team_id: project.team_id,
			project_id: project.id,
			folder_id: folderIn(teamPlace({ id: project.team_id! }), 'Clients').id,
			attendee_contact_ids: [maja.id, contactNamed(founder, 'Jonas Weber').id],
			tags: { client: ['holm coffee'], type: ['kickoff'] }
		},
		{
			kind: 'video',
			filename: 'kickoff.mp4',
			file: sampleFile('meeting.mp4'),
			is_fragmented: true,
			conversation: 'kickoff'
		},
		[fullName(founder), 'Jonas Weber']
	);
	writeMinutes(kickoff);
	sign(writeUpFor(kickoff), 'meeting_minutes', {
		...writerNamed(),
		requested_model: 'claude-opus-5',
		fallback_used: true,
		fallback_reason: 'The model that was asked first took too long.'
	});
	// Whoever has never captured anything has nothing to do yet
	if (founder.has_captured_before) makeTask(founder, kickoff, writeUpFor(kickoff).points[0]!);
	addContract(founder, {
		title: 'Website for Holm Coffee',
		contract_type: 'service_agreement',
		meeting_id: kickoff.id,
		content_markdown:
			'# Website for Holm Coffee\n\nNorthwind Studio designs and builds the website of the coffee shop for twelve thousand. It is ready two weeks before the second shop opens.',
		created_at: hoursAgo(48)
	});
	linkContact(maja, {
		target_type: 'meeting',
		target_id: kickoff.id,
		relationship_type: 'attended',
		confidence: 0.94
	});
});
