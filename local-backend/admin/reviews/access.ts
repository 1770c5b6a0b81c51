import { meetingTable, type MeetingRow } from '../../meetings/meetings.ts';
import { refuse } from '../../request.ts';
import { organisationIds, people, type Person } from '../../world.ts';
import { reviewOf } from './reviews.ts';

export function sharesOrganisation(person: Person, other: Person | undefined): boolean {
	const own = organisationIds(person);
	return !!other && organisationIds(other).some((id) => own.includes(id));
}

/** Only as long as the owner allows it: an admin of their organisation, and the assigned reviewer. */
export function mayReview(person: Person, meeting: MeetingRow): boolean {
	if (!meeting.quality_review_allowed || !person.review_role) return false;
	return (
		reviewOf(meeting)?.reviewer_id === person.id ||
		(person.review_role === 'admin' && sharesOrganisation(person, people.get(meeting.user_id)))
	);
}

export function reviewedMeeting(person: Person, id: string | number): MeetingRow {
	const meeting = meetingTable.get(id);
	return meeting && mayReview(person, meeting)
		? meeting
		: refuse(403, 'You can’t review this meeting, or not any more');
}
