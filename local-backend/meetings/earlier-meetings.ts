/*
 * Gives new people and new organisations a past made of sample meetings. Nothing here is called
 * directly: importing the module registers two callbacks, which run when a person or an
 * organisation is added. Both build a meeting with its media through the same function and then
 * have the sample written up, while the bulk meetings skip that last step. Dates are counted back
 * from the moment of creation, so the samples look equally recent whenever somebody joins.
 */
import type { Conversation } from '../media/conversations.ts';
import { addMedia } from '../media/media.ts';
import { writeUpSample } from '../media/processing.ts';
import { sampleFile } from '../media/sample-files.ts';
import { teamsOf } from '../organisation/teams.ts';
import { onNewOrganisation, onNewPerson, type Person } from '../world.ts';
import { folderIn, inFolder, privatePlace, teamPlace } from './folders.ts';
import { addMeeting, type MeetingRow } from './meetings.ts';

type Earlier = {
	/**
	 * May be a fraction: 1.5 means 36 hours ago.
	 */
	daysAgo: number;
	name: string;
	description?: string;
	/**
	 * Chosen apart from the sound, as all of these meetings share one sample file.
	 */
	said: Conversation;
	/** The folder, and one inside it */
	folder: [string, string?];
	tags?: MeetingRow['tags'];
	isUnread?: true;
};

/**
 * Week 0 is round 9, four days ago; week 8 is round 1, sixty days ago. Higher numbers are
 * therefore the more recent ones.
 */
const rounds = Array.from({ length: 9 }, (_, week): Earlier => ({
	daysAgo: 4 + 7 * week,
	name: `Weekly round ${9 - week}`,
	description: 'What was done, what is next, and who needs a hand.',
	said: 'planning',
	folder: ['Team rounds'],
	tags: { type: ['standup'] }
}));

const others: Earlier[] = [
	{
		daysAgo: 3,
		name: 'Paper samples with Weber Print',
		description: 'Three kinds of paper, one favourite.',
		said: 'menus',
		folder: ['Clients', 'Weber Print'],
		tags: { client: ['weber print'], topic: ['menus'] },
		isUnread: true
	},
	{
		daysAgo: 5,
		name: 'Pictures for the second shop',
		said: 'review',
		folder: ['Clients', 'Holm Coffee'],
		tags: { client: ['holm coffee'], topic: ['design'] },
		isUnread: true
	},
	{
		daysAgo: 6,
		name: 'Budget until spring',
		description: 'What is left, and what it is for.',
		said: 'planning',
		folder: ['Planning'],
		tags: { topic: ['budget'], priority: ['high'] }
	},
	{
		daysAgo: 9,
		name: 'First talk about the website',
		description: 'What the shop needs, and what it can do without.',
		said: 'kickoff',
		folder: ['Clients', 'Holm Coffee'],
		tags: { client: ['holm coffee'], type: ['meeting'] }
	},
	{
		daysAgo: 12,
		name: 'Prices for the market stand',
		said: 'menus',
		folder: ['Clients', 'Weber Print'],
		tags: { client: ['weber print'] }
	},
	{
		daysAgo: 16,
		name: 'Workshop with two clients',
		description: 'Eleven guests, one whiteboard.',
		said: 'planning',
		folder: ['Planning', 'Workshops'],
		tags: { type: ['workshop'] },
		isUnread: true
	},
	{
		daysAgo: 23,
		name: 'Looking back at the autumn market',
		said: 'planning',
		folder: ['Planning'],
		tags: { type: ['review'] }
	},
	{
		daysAgo: 31,
		name: 'Colours and letters',
		description: 'Two typefaces are left.',
		said: 'review',
		folder: ['Clients', 'Holm Coffee'],
		tags: { client: ['holm coffee'], topic: ['design'] }
	},
	{
		daysAgo: 44,
		name: 'Workshop on the start page',
		said: 'review',
		folder: ['Planning', 'Workshops'],
		tags: { type: ['workshop'], topic: ['design'] }
	},
	{
		daysAgo: 67,
		name: 'Getting to know Weber Print',
		said: 'menus',
		folder: ['Clients', 'Weber Print'],
		tags: { client: ['weber print'] }
	}
];

const daysAgo = (days: number) => new Date(Date.now() - days * 24 * 3600_000).toISOString();

/**
 * The folder is left out of the type because it has to be resolved to an id first; that id comes
 * in with place, which is spread last and so wins over the fields before it.
 */
function addEarlier(owner: Person, earlier: Omit<Earlier, 'folder'>, place = {}) {
	const { name, description = '', tags = {}, said, isUnread } = earlier;
	// The read_by field is passed only for unread meetings, as an empty list. For the others the
	// key is missing altogether, which leaves it to addMeeting.
	const meeting = addMeeting(owner, {
		name,
		description,
		date: daysAgo(earlier.daysAgo),
		tags,
		...(isUnread && { read_by: [] }),
		...place
	});
	// The media needs the id of the meeting, so the meeting is added first and learns its media_id
	// afterwards. "Budget until spring" gets the file name budget-until-spring.mp4.
	const media = addMedia({
		meeting_id: meeting.id,
		kind: 'audio',
		filename: `${name.toLowerCase().replaceAll(' ', '-')}.mp4`,
		file: sampleFile('mixed.mp4'),
		duration: 120,
		language: 'en',
		conversation: said
	});
	meeting.media_id = media.id;
	return { meeting, media };
}

/** Many meetings to scroll through, one every three hours back in time; nobody wrote them up. */
function addManyMeetings(owner: Person, count: number) {
	const samples = [...others, ...rounds];
	for (let i = 0; i < count; i++) {
		// There are 19 samples, so the twentieth meeting starts over with the first. The number at
		// the end of the name keeps the repeats apart.
		const { name, said, tags } = samples[i % samples.length]!;
		addEarlier(owner, { name: `${name} (${i + 1})`, said, tags, daysAgo: (i + 1) / 8 });
	}
}

onNewPerson((person: Person & { meetings?: number }) => {
	// Stands before the check for newcomers, so a person without a past can still be given many
	// meetings.
	addManyMeetings(person, person.meetings ?? 0);
	// Newcomers have no past
	if (!person.has_captured_before) return;
	// The spread makes a new array, so reversing it leaves the shared lists in order for the next
	// person.
	for (const { folder, ...earlier } of [...rounds, ...others].reverse()) {
		const [name, inner] = folder;
		const outer = folderIn(privatePlace(person), name);
		// Folders that exist are found again, so several meetings under Clients share one outer
		// folder. Without an inner name the meeting goes into the outer one.
		const { id: folder_id } = inner ? folderIn(inFolder(outer), inner) : outer;
		const { meeting, media } = addEarlier(person, earlier, { folder_id });
		writeUpSample(meeting, media);
	}
});

// With nobody else in the organisation, the founder owns these meetings too.
onNewOrganisation((founder, [colleague = founder]) => {
	// The founder must be in a team by the time this runs, since the lines below use it without a
	// check.
	const [team] = teamsOf(founder);
	const reviews = folderIn(teamPlace(team!), 'Reviews');
	const place = { team_id: team!.id, folder_id: reviews.id };
	const seen: Omit<Earlier, 'folder'>[] = [
		{ daysAgo: 1.5, name: 'Review of the menu page', said: 'review', tags: { type: ['review'] } },
		{ daysAgo: 10, name: 'Review of the first sketches', said: 'review' }
	];
	// The list is made anew on each run, so it may be reversed in place. The older review is added
	// first.
	for (const earlier of seen.reverse()) {
		const { meeting, media } = addEarlier(colleague, earlier, place);
		writeUpSample(meeting, media);
	}
});
