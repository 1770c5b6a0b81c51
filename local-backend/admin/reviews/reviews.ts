import type { QualityReviewSegment, ReviewStatus } from '../../../src/lib/admin/quality-review.ts';
import type { MeetingRow } from '../../meetings/meetings.ts';
import { speakerName, writeUpOf } from '../../meetings/write-ups.ts';
import { Table } from '../../store.ts';

/** A copy of a transcript that a reviewer corrects; the meeting keeps its own. */
export type Draft = {
	segments: QualityReviewSegment[];
	speakers: string[];
	/** The number of the last segment, since none is given twice */
	last_row: number;
	source_version_id: string;
};

/** From the moment on when a reviewer was assigned */
export type ReviewRow = {
	id: number;
	meeting_id: number;
	reviewer_id: number;
	status: ReviewStatus;
	draft: Draft;
	/** Counts the corrections */
	revision: number;
};

export const reviewTable = new Table<ReviewRow>('quality_reviews');

export const reviewOf = ({ id }: { id: number }) =>
	reviewTable.list(({ meeting_id }) => meeting_id === id)[0];

/** Nothing for a meeting without recorded speech. */
export function draftOf(meeting: MeetingRow): Draft | undefined {
	const writeUp = writeUpOf(meeting);
	if (!writeUp) return;
	const segments = writeUp.segments.flatMap(({ id, start, end, speaker, text }) =>
		start === null
			? []
			: {
					row_id: String(id),
					text,
					original_text: text,
					speaker: speakerName(writeUp, speaker) ?? '',
					start_time: start,
					end_time: end ?? start
				}
	);
	if (!segments.length) return;
	return {
		segments,
		speakers: [...new Set(segments.map(({ speaker }) => speaker).filter(Boolean))],
		last_row: Math.max(...segments.map(({ row_id }) => Number(row_id))),
		source_version_id: `T${writeUp.id}`
	};
}

export function assign(meeting: MeetingRow, draft: Draft, reviewer: { id: number }): ReviewRow {
	return reviewTable.add({
		meeting_id: meeting.id,
		reviewer_id: reviewer.id,
		status: 'assigned',
		draft,
		revision: 0
	});
}
