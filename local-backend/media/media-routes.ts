/*
 * Reports how far a meeting's recording has come and starts its processing again. Each route finds
 * the meeting and its media through named, which refuses a meeting without a recording.
 * statusRecord joins the meeting, the media row and the write-up into one answer. The POST routes
 * change at most the wishes kept on the media row, then call workOn and answer at once, so
 * progress has to be read from the status.
 */
import { Hono, type Context } from 'hono';
import * as v from 'valibot';
import type { MediaProcessingStatus } from '../../src/lib/meetings/media-status.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { folderFor } from '../meetings/folders.ts';
import { mediaOf, meetingFor, statusOf, type MeetingRow } from '../meetings/meetings.ts';
import { asHtml } from '../meetings/record.ts';
import { segmentRecord } from '../meetings/transcript.ts';
import { writeUpOf } from '../meetings/write-ups.ts';
import { teamsOf, teamTable } from '../organisation/teams.ts';
import { bodyOf, filled, jsonBody, refuse } from '../request.ts';
import { fullName, people } from '../world.ts';
import type { MediaRow } from './media.ts';
import { isAtWork, stageFlags, workOn } from './processing.ts';
import { addressesFor } from './recordings.ts';
import { templateNamed, usedConfig } from './templates.ts';

export const mediaRoutes = new Hono<Signed>();

/** The media of the path by its public id or its number, or by its meeting's. */
function named(c: Context<Signed>): { meeting: MeetingRow; media: MediaRow } {
	// This context isn't tied to one path, so the type allows a missing key, which then becomes an
	// empty text.
	const meeting = meetingFor(c.get('person'), c.req.param('key') ?? '');
	return { meeting, media: mediaOf(meeting) ?? refuse(404, 'This meeting has no recording') };
}

function statusRecord(c: Context<Signed>): MediaProcessingStatus {
	const person = c.get('person');
	const { meeting, media } = named(c);
	const { name, description, date, created_at, error } = meeting;
	// There may be no write-up yet. Summary, transcript, notes and action items are then
	// undefined, and JSON leaves them out.
	const writeUp = writeUpOf(meeting);
	const template = templateNamed(media.template_id);
	// The owner may not be found, in which case the answer has no author.
	const owner = people.get(meeting.user_id);
	return {
		uuid: media.uuid,
		status: statusOf(meeting),
		processing: isAtWork(meeting),
		...stageFlags(meeting),
		error_message: error,
		meeting_id: meeting.id,
		title: name,
		description,
		created_at,
		meeting: { name, description, date },
		duration: media.duration,
		author: owner && fullName(owner),
		media_file: media.filename,
		file_type: media.file?.type,
		privacy: meeting.team_id === null ? 'Private' : 'Team',
		folder: folderFor(person, meeting)?.name,
		teams: teamsOf(person).map((team) => team.name),
		assigned_team: teamTable.get(meeting.team_id ?? 0)?.name,
		media_type: media.kind,
		...addressesFor(media, person),
		summary: writeUp?.summary && asHtml(writeUp.summary),
		template_used: template.id,
		template_name: template.name,
		template_description: template.description,
		processing_config: usedConfig(media),
		transcript: writeUp?.segments.map((segment) => {
			// The name to display wins over the speaker's label wherever there is one.
			const { time, start_time, speaker, display_speaker, text } = segmentRecord(segment, writeUp);
			return { time, start_time, speaker: display_speaker ?? speaker, text };
		}),
		notes: writeUp?.cards.map(({ title, notes, lastEdit }) => ({
			title,
			notes,
			lastEdit: lastEdit ?? undefined
		})),
		action_items: writeUp?.points.map(({ description, role, state }) => ({
			description,
			role,
			state
		}))
	};
}

for (const address of ['/api/v1/media/:key/status', '/api/v1/media/document/:key/status'])
	mediaRoutes.get(address, signedIn, (c) => c.json(statusRecord(c)));
// Takes any single segment after "media" as a key. Another GET address of that shape must be
// registered earlier, or it would be answered here.
mediaRoutes.get('/api/v1/media/:key', signedIn, (c) => c.json(statusRecord(c)));

mediaRoutes.post('/api/v1/media/direct-process/:key', signedIn, (c) => {
	workOn(named(c).meeting);
	return c.json({ status: 'processing' });
});

mediaRoutes.post('/api/v1/media/:key/reprocess', signedIn, async (c) => {
	const { meeting, media } = named(c);
	const { processing_config } = await jsonBody(c);
	// A body without such an object changes nothing and just runs the work again with the earlier
	// wishes.
	if (processing_config && typeof processing_config === 'object') {
		// The template has a field of its own, so it is split off. Sent {template_id: "x", tone:
		// "short"}, the media gets template "x" and the config {tone: "short"}, which replaces the
		// former config rather than being merged into it.
		const { template_id, ...chosen } = processing_config as Record<string, unknown>;
		// An empty template_id keeps the template chosen before.
		if (template_id) media.template_id = String(template_id);
		media.processing_config = chosen;
	}
	workOn(meeting);
	return c.json({ status: 'processing' });
});

mediaRoutes.post('/api/v1/media/:key/retranscribe', signedIn, async (c) => {
	const { meeting, media } = named(c);
	// Anybody who can open the meeting may reprocess it, but a new language is left to its owner.
	if (meeting.user_id !== c.get('person').id)
		refuse(403, 'Only the owner of the meeting can change its language');
	const { language } = await bodyOf(c, v.object({ language: filled('language is missing') }));
	// Checked after the body has been read: nothing is awaited from here until the language is
	// set, so no other request can come in between.
	if (isAtWork(meeting)) refuse(409, 'This meeting is being processed already');
	// Set only after every refusal, so a refused call leaves the language as it was.
	media.wanted_language = language;
	workOn(meeting);
	return c.json({ status: 'processing' });
});
