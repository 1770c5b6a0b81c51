import { Hono } from 'hono';
import * as v from 'valibot';
import type {
	QualityQueueItem,
	QualityReviewer,
	QualityReviewSession,
	ReviewAnswer
} from '../../../src/lib/admin/quality-review.ts';
import { signedIn, type Signed } from '../../accounts/sessions.ts';
import { playbackFor } from '../../media/recordings.ts';
import { mediaOf, meetingTable, type MeetingRow } from '../../meetings/meetings.ts';
import { bodyOf, refuse } from '../../request.ts';
import { fullName, people, type Person } from '../../world.ts';
import { mayReview, reviewedMeeting, sharesOrganisation } from './access.ts';
import { corrected, correction } from './corrections.ts';
import { assign, draftOf, reviewOf, reviewTable } from './reviews.ts';
import './samples.ts';

const underReview = ['assigned', 'in_review'];

function queueItem(meeting: MeetingRow): QualityQueueItem {
	const review = reviewOf(meeting);
	const media = mediaOf(meeting);
	const reviewer = review && people.get(review.reviewer_id);
	return {
		meeting_id: meeting.id,
		title: meeting.name,
		status: review?.status ?? 'unassigned',
		recorded_at: meeting.date,
		duration_seconds: media?.duration ?? 0,
		language: media?.language,
		assignee: reviewer ? { name: fullName(reviewer) } : null
	};
}

function detailFor(person: Person, meeting: MeetingRow): ReviewAnswer {
	const review = reviewOf(meeting);
	const draft = review?.draft ?? draftOf(meeting) ?? refuse(404, 'There is no transcript yet');
	const { url, source_type } = playbackFor(mediaOf(meeting), person);
	const isSubmitted = ['awaiting_approval', 'approved'].includes(review?.status ?? '');
	return {
		...queueItem(meeting),
		media: {
			playback_url: url,
			mime_type: source_type === 'hls' ? 'application/vnd.apple.mpegurl' : 'audio/mp4',
			unavailable_reason: url ? null : 'The recording of this meeting was not kept.'
		},
		draft_revision: review?.revision ?? 0,
		source_version_id: draft.source_version_id,
		reviewed_version_id: isSubmitted ? `R${review!.id}` : null,
		segments: draft.segments,
		speakers: draft.speakers
	};
}

const reviewersFor = (admin: Person) =>
	people.list((person) => !!person.review_role && sharesOrganisation(admin, person));

const activeAssignments = ({ id }: Person) =>
	reviewTable.list(
		({ reviewer_id, status, meeting_id }) =>
			reviewer_id === id &&
			underReview.includes(status) &&
			!!meetingTable.get(meeting_id)?.quality_review_allowed
	).length;

/** Reviewers correct what the transcription of a meeting misheard; its owner has to allow it. */
export const reviews = new Hono<Signed>();
const base = '/api/v1/admin/quality-reviews';

reviews.get(`${base}/session`, signedIn, (c) =>
	c.json({ role: c.get('person').review_role ?? null } satisfies QualityReviewSession)
);

reviews.get(`${base}/queue`, signedIn, (c) => {
	const person = c.get('person');
	if (!person.review_role) refuse(403, 'Only reviewers have a queue');
	const wanted = c.req.query('status');
	const items = meetingTable
		.list((meeting) => mayReview(person, meeting) && !!(reviewOf(meeting) ?? draftOf(meeting)))
		.map(queueItem)
		.filter(({ status }) => !wanted || status === wanted)
		.sort((a, b) => b.recorded_at.localeCompare(a.recorded_at));
	return c.json({ items });
});

function adminOf(person: Person): Person {
	return person.review_role === 'admin' ? person : refuse(403, 'Only an admin assigns reviewers');
}

reviews.get(`${base}/reviewers`, signedIn, (c) => {
	const items = reviewersFor(adminOf(c.get('person'))).map((person): QualityReviewer => ({
		id: person.id,
		name: fullName(person),
		active_assignments: activeAssignments(person)
	}));
	return c.json({ items });
});

reviews.post(`${base}/assignments`, signedIn, async (c) => {
	const admin = adminOf(c.get('person'));
	const sent = await bodyOf(c, v.object({ meeting_id: v.number(), reviewer_user_id: v.number() }));
	const meeting = reviewedMeeting(admin, sent.meeting_id);
	const reviewer = reviewersFor(admin).find(({ id }) => id === sent.reviewer_user_id);
	if (!reviewer) return refuse(422, 'This person doesn’t review transcripts');
	if (reviewOf(meeting)) refuse(409, 'Somebody reviews this meeting already');
	assign(meeting, draftOf(meeting) ?? refuse(409, 'There is no transcript yet'), reviewer);
	return c.json(queueItem(meeting), 201);
});

reviews.get(`${base}/:meeting`, signedIn, (c) => {
	const person = c.get('person');
	return c.json(detailFor(person, reviewedMeeting(person, c.req.param('meeting'))));
});

function openReview(person: Person, id: string) {
	const review = reviewOf(reviewedMeeting(person, id)) ?? refuse(409, 'Nobody is assigned yet');
	if (!underReview.includes(review.status)) refuse(409, 'This review has been submitted');
	return review;
}

reviews.post(`${base}/:meeting/draft/operations`, signedIn, async (c) => {
	const sent = await bodyOf(c, correction);
	const review = openReview(c.get('person'), c.req.param('meeting'));
	if (sent.revision !== review.revision) refuse(409, 'The review has changed since you opened it');
	review.draft = corrected(review.draft, sent);
	review.revision++;
	review.status = 'in_review';
	return c.json({ revision: review.revision });
});

reviews.post(`${base}/:meeting/finalize`, signedIn, async (c) => {
	// Only the meeting's owner makes a reviewed version the transcript
	await bodyOf(c, v.object({ activate: v.literal(false) }));
	const review = openReview(c.get('person'), c.req.param('meeting'));
	review.status = 'awaiting_approval';
	return c.json({ status: review.status });
});
