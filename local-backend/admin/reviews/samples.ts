import { mediaOf, meetingTable, type MeetingRow } from '../../meetings/meetings.ts';
import { onNewOrganisation, type Person } from '../../world.ts';
import { corrected } from './corrections.ts';
import { assign, draftOf, reviewOf } from './reviews.ts';

function allowReview(owner: Person, name: string): MeetingRow {
	const meeting = meetingTable.list((one) => one.user_id === owner.id && one.name === name)[0]!;
	meeting.quality_review_allowed = true;
	return meeting;
}

/** One for each status; "Draft review" is a playlist, and the last one has lost its recording. */
const samples = {
	'Paper samples with Weber Print': 'unassigned',
	'Draft review': 'assigned',
	'Budget until spring': 'in_review',
	'Colours and letters': 'awaiting_approval',
	'First talk about the website': 'approved',
	'Getting to know Weber Print': 'assigned'
};

onNewOrganisation((founder, colleagues) => {
	const staff = [founder, ...colleagues].filter(({ review_role }) => review_role);
	const reviewer = staff.find(({ review_role }) => review_role === 'reviewer') ?? staff[0];
	if (!reviewer || !founder.has_captured_before) return;
	for (const [name, status] of Object.entries(samples)) {
		const meeting = allowReview(founder, name);
		if (status === 'unassigned') continue;
		assign(meeting, draftOf(meeting)!, reviewer).status = status;
	}
	const begun = reviewOf(allowReview(founder, 'Budget until spring'))!;
	begun.draft = corrected(begun.draft, {
		operation: 'update',
		row_id: '2',
		text: 'The workshop has eleven guests so far, and the room takes sixteen.',
		revision: begun.revision++
	});
	mediaOf(allowReview(founder, 'Getting to know Weber Print'))!.file = null;
});
