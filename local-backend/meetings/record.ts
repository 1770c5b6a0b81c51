import { marked } from 'marked';
import type { Meeting } from '../../src/lib/meetings/meeting.ts';
import { addressesFor, playbackFor } from '../media/recordings.ts';
import { linkedUserId } from '../organisation/contacts.ts';
import type { Person } from '../world.ts';
import { folderFor } from './folders.ts';
import {
	attendeesOf,
	isUnread,
	mediaOf,
	roomNameOf,
	statusOf,
	type MeetingRow
} from './meetings.ts';
import { writeUpOf } from './write-ups.ts';

export const asHtml = (markdown: string) => marked.parse(markdown, { async: false });

/** One meeting in full, as one person sees it. */
export function meetingRecord(meeting: MeetingRow, person: Person): Meeting {
	const { id, name, description, date, created_at, updated_at, user_id, team_id, error } = meeting;
	const media = mediaOf(meeting);
	const writeUp = writeUpOf(meeting);
	const folder = folderFor(person, meeting);
	const status = statusOf(meeting);
	return {
		id,
		name,
		description,
		date,
		created_at,
		updated_at,
		user_id,
		team_id,
		status,
		error,
		folders: folder ? [{ id: folder.id, name: folder.name }] : [],
		room_name: status === 'awaiting_recording' ? roomNameOf(meeting) : null,
		is_live: false,
		is_unread: isUnread(meeting, person),
		summary: writeUp ? asHtml(writeUp.summary) : null,
		key_decisions: writeUp?.key_decisions || null,
		meeting_minutes: writeUp?.meeting_minutes || null,
		...(writeUp && { artifact_provenance: writeUp.written_by }),
		attendees: attendeesOf(meeting).map((contact) => {
			const linked_user_id = linkedUserId(contact);
			const { id, name, email = null } = contact;
			return { id, kind: 'contact', name, email, linked_user_id, shares: linked_user_id !== null };
		}),
		quality_review_allowed: meeting.quality_review_allowed,
		// Without its public id, which would have it processed again with the old settings
		media: media && {
			id: media.id,
			status,
			// Neither notes nor links are a video
			...((media.kind === 'audio' || media.kind === 'video') && { media_type: media.kind }),
			duration: media.duration,
			detected_language: media.language,
			has_tracks: media.tracks.length > 0,
			playback: playbackFor(media, person),
			...addressesFor(media, person),
			original_filename: media.filename
		}
	};
}
