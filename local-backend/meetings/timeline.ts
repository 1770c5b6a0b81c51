import { Hono, type Context } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { checked, limitOf, refuse } from '../request.ts';
import { callIdentity } from './call-identity.ts';
import { listedFor } from './meeting-routes.ts';
import { attendeesOf, isUnread, mediaOf, meetingSummary, type MeetingRow } from './meetings.ts';

type Test = (meeting: MeetingRow) => boolean;

/** The calendar day of a moment where the asking person is. */
function dayThere(c: Context<Signed>): (date: string) => string {
	const zone = c.req.header('X-User-Timezone') ?? c.get('person').timezone ?? 'UTC';
	let format: Intl.DateTimeFormat;
	try {
		format = new Intl.DateTimeFormat('en-CA', {
			timeZone: zone,
			year: 'numeric',
			month: '2-digit',
			day: '2-digit'
		});
	} catch {
		return refuse(422, 'No such time zone');
	}
	return (date) => format.format(new Date(date));
}

function wordsTest(search: string): Test {
	const words = search.toLowerCase().split(/\s+/).filter(Boolean);
	return (meeting) => {
		const text = [
			meeting.name,
			meeting.description,
			callIdentity(meeting).display_name,
			...attendeesOf(meeting).flatMap(({ name, email }) => [name, email])
		]
			.join('\n')
			.toLowerCase();
		return words.every((word) => text.includes(word));
	};
}

const tagFilter = v.record(v.string(), v.array(v.string()));

/** Each type has to fit, by any of its values. */
function tagsTest(json: string): Test {
	let sent: unknown;
	try {
		sent = JSON.parse(json);
	} catch {
		return refuse(422, 'tags is not valid JSON');
	}
	const wanted = Object.entries(checked(tagFilter, sent));
	return ({ tags }) =>
		wanted.every(([type, values]) => values.some((value) => tags[type]?.includes(value)));
}

function filtersOf(c: Context<Signed>): Test[] {
	const { tags, search, unread_only, team_id, date_from, date_to } = c.req.query();
	const day = date_from || date_to ? dayThere(c) : String;
	const filters: (Test | '' | false | undefined)[] = [
		search && wordsTest(search),
		tags && tagsTest(tags),
		unread_only === 'true' && ((meeting) => isUnread(meeting, c.get('person'))),
		team_id && ((meeting) => meeting.team_id === Number(team_id)),
		date_from && (({ date }) => day(date) >= date_from),
		date_to && (({ date }) => day(date) <= date_to)
	];
	return filters.filter((filter) => !!filter);
}

/** Where a page ended. Meetings that come or go meanwhile don't move the next one. */
const cursorAt = ({ date, id }: MeetingRow) => `${Date.parse(date)}_${id}`;

function afterCursor(cursor: string): Test {
	const [time, id] = cursor.split('_').map(Number);
	if (!time || !id) return refuse(422, 'No such cursor');
	return (meeting) => {
		const at = Date.parse(meeting.date);
		return at < time || (at === time && meeting.id < id);
	};
}

export const timeline = new Hono<Signed>();

timeline.get('/api/v1/meetings/timeline', signedIn, (c) => {
	const person = c.get('person');
	const all = listedFor(person);
	const cursor = c.req.query('cursor');
	const tests = [...filtersOf(c), ...(cursor ? [afterCursor(cursor)] : [])];
	const found = all.filter((meeting) => tests.every((test) => test(meeting)));
	const page = found.slice(0, limitOf(c, 20));
	const has_more = found.length > page.length;
	return c.json({
		meetings: page.map((meeting) => ({
			...meetingSummary(meeting),
			is_unread: isUnread(meeting, person),
			tags: meeting.tags,
			duration_seconds: mediaOf(meeting)?.duration ?? null
		})),
		next_cursor: has_more ? cursorAt(page.at(-1)!) : null,
		has_more,
		unread_count: all.filter((meeting) => isUnread(meeting, person)).length
	});
});
