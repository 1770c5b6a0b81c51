import { Hono } from 'hono';
import * as v from 'valibot';
import type { TranscriptSegment } from '../../src/lib/meetings/transcript.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import { clockTime, type Segment } from './findings.ts';
import { meetingFor, ownMeeting } from './meetings.ts';
import { writeUpFor, writeUpOf, type WriteUp } from './write-ups.ts';

export const segmentRecord = (
	{ id, start, end, speaker, text }: Segment,
	{ speakers }: WriteUp
): TranscriptSegment => ({
	segment_id: id,
	...(start !== null && { time: clockTime(start), start_time: start, end_time: end }),
	speaker,
	display_speaker: speakers[speaker ?? ''] ?? null,
	text
});

export const transcript = new Hono<Signed>();
const address = '/api/v1/meetings/:id/transcript';

transcript.get(address, signedIn, (c) => {
	const person = c.get('person');
	const meeting = meetingFor(person, c.req.param('id'));
	// Only an open page asks for the words; a link under the pointer has the meeting loaded as well
	if (meeting.state === 'completed' && !meeting.read_by.includes(person.id))
		meeting.read_by = [...meeting.read_by, person.id];
	const writeUp = writeUpOf(meeting);
	return c.json(writeUp?.segments.map((segment) => segmentRecord(segment, writeUp)) ?? []);
});

transcript.patch(`${address}/segments/:segment`, signedIn, async (c) => {
	const writeUp = writeUpFor(meetingFor(c.get('person'), c.req.param('id')));
	const { text } = await bodyOf(c, v.object({ text: filled('Say something') }));
	const id = Number(c.req.param('segment'));
	if (!writeUp.segments.some((segment) => segment.id === id)) refuse(404, 'No such segment');
	writeUp.segments = writeUp.segments.map((segment) =>
		segment.id === id ? { ...segment, text } : segment
	);
	return c.json(
		segmentRecord(
			writeUp.segments.find((segment) => segment.id === id)!,
			writeUp
		)
	);
});

transcript.patch(`${address}/speakers`, signedIn, async (c) => {
	const writeUp = writeUpFor(ownMeeting(c.get('person'), c.req.param('id')));
	const { speaker, display_name } = await bodyOf(
		c,
		v.object({ speaker: v.string(), display_name: filled('Enter a name') })
	);
	if (!writeUp.segments.some((segment) => segment.speaker?.trim() === speaker))
		refuse(404, 'Nobody is called so in this transcript');
	writeUp.speakers = { ...writeUp.speakers, [speaker]: display_name };
	return c.json({ speaker, display_name });
});
