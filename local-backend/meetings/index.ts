/*
 * Joins the routes about meetings into one app and makes meetings searchable. Two modules are
 * imported only for what they do on loading; earlier-meetings, for one, registers its callbacks
 * that way. Hono tries handlers in the order they were added, so a new route that overlaps with
 * another depends on its position in the chain.
 */
import { Hono } from 'hono';
import type { Signed } from '../accounts/sessions.ts';
import { searchable } from '../search.ts';
import { actionPoints } from './action-points.ts';
import { artifacts } from './artifacts.ts';
import { callIdentities, callIdentity } from './call-identity.ts';
import { derived } from './derived.ts';
import './earlier-meetings.ts';
import { folders } from './folders.ts';
import { insights } from './insights.ts';
import { listedFor, meetingRoutes } from './meeting-routes.ts';
import { naming } from './naming.ts';
import { reruns } from './reruns.ts';
import './samples.ts';
import { timeline } from './timeline.ts';
import { transcript } from './transcript.ts';
import { writeUpOf } from './write-ups.ts';

// Finds only meetings that are listed for the person who searches. The first line of the content
// is like "Weber Print: Three kinds of paper", or just one half if the other is empty; each
// segment of the transcript follows on its own line.
searchable((person) =>
	listedFor(person).map((meeting) => ({
		id: `meeting_${meeting.id}`,
		type: 'meeting',
		title: meeting.name,
		content: [
			[callIdentity(meeting).display_name, meeting.description].filter(Boolean).join(': '),
			...(writeUpOf(meeting)?.segments.map(({ text }) => text) ?? [])
		].join('\n'),
		metadata: { created_at: meeting.date }
	}))
);

/** Meetings, what was said in them, and what came of it. */
export const meetings: Hono<Signed> = new Hono<Signed>()
	.route('/', callIdentities)
	.route('/', transcript)
	.route('/', actionPoints)
	.route('/', artifacts)
	.route('/', insights)
	.route('/', reruns)
	.route('/', derived)
	.route('/', naming)
	.route('/', folders)
	.route('/', timeline)
	.route('/', meetingRoutes);
