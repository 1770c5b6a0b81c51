/*
 * Finds the assistant's answer to a question without any model, from the person's tasks, meetings,
 * decisions and fund. `replyTo` picks one way to answer, and the functions before it each build a
 * whole reply with text, an intent and suggestions. Most only read, but the talk about the fund
 * may set up a fund or book a transaction. Longer lists are cut so that an answer stays short.
 */
import type { SearchResult } from '../../src/lib/search/search.ts';
import { pickedDay } from '../../src/lib/tasks/due.ts';
import { atomsOf } from '../capture/atoms.ts';
import { sentencesOf } from '../capture/thoughts.ts';
import { listedFor } from '../meetings/meeting-routes.ts';
import { dashboardOf } from '../tasks/dashboard.ts';
import { tasksFor, workOf } from '../tasks/tasks.ts';
import type { Person } from '../world.ts';
import { replyAboutFund } from './fund-talk.ts';

export type Reply = { intent: string; content: string; suggestions: string[] };

type Named = { id: number; title: string };

const listed = (tasks: Named[]) =>
	tasks.map(({ id, title }) => `- ${title} (task #${id})`).join('\n');

/**
 * Only adds an s, so it suits nouns such as "open task": "1 open task", "3 open tasks".
 */
const counted = (count: number, noun: string) => `${count} ${noun}${count === 1 ? '' : 's'}`;

/**
 * Joined with nothing between, so the sentences have to bring their own spaces.
 */
const beginningOf = (text: string) => sentencesOf(text).slice(0, 2).join('').trim();

/** A picked day is the same day everywhere. */
const dayFor = ({ timezone }: Person, time: string) =>
	new Intl.DateTimeFormat('en-GB', {
		day: 'numeric',
		month: 'long',
		timeZone: pickedDay(time) ? 'UTC' : timezone
	}).format(new Date(time));

/** Open tasks that came out of a record, or that name it. */
function tasksAround(person: Person, { id, type, title }: SearchResult): Named[] {
	// A record's id is its type and its number: "meeting_12" gives 12.
	const number = Number(id.slice(type.length + 1));
	return tasksFor(person).filter(
		({ completed, source_trace: source, ...task }) =>
			!completed &&
			((type === 'meeting' && source?.meeting_id === number) ||
				(type === 'atom' && source?.atom_id === number) ||
				(type === 'contact' && task.title.includes(title.split(' ')[0]!)))
	);
}

function aboutRecord(person: Person, record: SearchResult): string {
	const { id, type, title, content, metadata } = record;
	if (type === 'task') {
		const [task] = tasksFor(person).filter((one) => `task_${one.id}` === id);
		return task!.completed
			? `${title} (task #${task!.id}) is done.`
			: `${title} (task #${task!.id}) is open${task!.due_date ? ` and due on ${dayFor(person, task!.due_date)}` : ' and has no date'}. Begin with the smallest step that somebody else can look at.`;
	}
	// Only meetings show a day. For other records this is falsy, and the title stands alone.
	const day = type === 'meeting' && metadata.created_at && dayFor(person, metadata.created_at);
	const text = beginningOf(content);
	const tasks = tasksAround(person, record).slice(0, 5);
	return [
		`“${title}”${day ? `, ${day}` : ''}${text && text !== title ? `: ${text}` : ''}`,
		tasks.length ? `Still open from it:\n${listed(tasks)}` : 'No open task belongs to it.'
	].join('\n\n');
}

function recap(person: Person, question: string): Reply {
	// "Recap my last 3 meetings" asks for 3. A longer number such as 2026 doesn't count, and
	// without a short one it is 5.
	const wanted = Number(/\b\d{1,2}\b/.exec(question)?.[0] ?? 5);
	const meetings = listedFor(person)
		.filter(({ state }) => state === 'completed')
		.slice(0, wanted);
	const lines = meetings.map(
		({ name, date, description }) =>
			`- ${name}, ${dayFor(person, date)}${description ? `: ${beginningOf(description)}` : ''}`
	);
	return {
		intent: 'recap',
		content: lines.length
			? `Your last ${counted(lines.length, 'completed meeting')}:\n${lines.join('\n')}`
			: 'You have no completed meeting yet. Record one, and I sum it up for you.',
		suggestions: ['What decisions need my attention?', 'What should I focus on today?']
	};
}

function openDecisions(person: Person): Reply {
	// The answer counts all of these but lists no more than five, so the number may be larger than
	// the list.
	const open = atomsOf(person).filter(
		({ atom_type, status }) =>
			atom_type === 'decision' && ['captured', 'clarified'].includes(status)
	);
	return {
		intent: 'decisions',
		content: open.length
			? `${open.length === 1 ? 'One decision is' : `${open.length} decisions are`} waiting for you:\n${open
					.slice(0, 5)
					.map(({ title }) => `- ${title}`)
					.join('\n')}`
			: 'No decision is waiting for you.',
		suggestions: ['What should I focus on today?']
	};
}

function organise(person: Person): Reply {
	const open = workOf(person).filter((task) => !task.completed);
	// A group that the dashboard leaves out counts as empty, and empty groups get no heading.
	const { do_next = [], quick_tasks = [], backlog_tasks = [] } = dashboardOf(person);
	const groups: [string, Named[]][] = [
		['These come first', do_next],
		['These take only a moment', quick_tasks],
		['These can wait', backlog_tasks]
	];
	return {
		intent: 'organise',
		content: open.length
			? [
					`You have ${counted(open.length, 'open task')}.`,
					...groups
						.filter(([, tasks]) => tasks.length)
						.map(([name, tasks]) => `${name}:\n${listed(tasks.slice(0, 3))}`)
				].join('\n\n')
			: 'There is nothing to organize: you have no open tasks.',
		suggestions: ['What should I focus on today?', 'What can wait until next week?']
	};
}

function focus(person: Person): Reply {
	const { do_next = [], focus_tasks = [], quick_tasks = [] } = dashboardOf(person);
	// The order is the ranking: something from `quick_tasks` comes first only if the two groups
	// before it are empty. With five tasks in all, one is named to start with, two follow, and the
	// other two stay unsaid.
	const [first, ...others] = [...do_next, ...focus_tasks, ...quick_tasks];
	return {
		intent: 'focus',
		content: first
			? [
					`Start with ${first.title} (task #${first.id}).`,
					others.length
						? `Then, if there is time:\n${listed(others.slice(0, 2))}`
						: 'After that the day is yours.'
				].join('\n\n')
			: 'You have no open tasks. Capture a thought, and we look at it together.',
		suggestions: ['Help me organize my tasks', 'What decisions need my attention?']
	};
}

const rules: [RegExp, (person: Person, question: string) => Reply][] = [
	[/\b(recap|meetings)\b/i, recap],
	[/\bdecisions\b/i, openDecisions],
	[/\b(organi[sz]e|overview|wait|tasks)\b/i, organise],
	[/\b(focus|today)\b/i, focus]
];

const about = (person: Person, records: SearchResult[]): Reply => ({
	intent: 'record',
	content: records.map((record) => aboutRecord(person, record)).join('\n\n'),
	suggestions: ['What should I focus on today?']
});

/**
 * By simple rules from what the person has: first about the records that the question names, last
 * about those that the whole chat belongs to.
 */
export function replyTo(
	person: Person,
	question: string,
	named: SearchResult[],
	linked: SearchResult[]
): Reply {
	// Returns before the talk about the fund, so a question that names a record never books or
	// sets up anything.
	if (named.length) return about(person, named);
	const rule = rules.find(([sign]) => sign.test(question))?.[1];
	// The fund comes before the rules because a transaction's text may contain one of their words:
	// “Train today” was for events is a booking, not a question about today. With no rule and no
	// linked record, `focus` has the last word.
	return (
		replyAboutFund(person, question) ??
		rule?.(person, question) ??
		(linked.length ? about(person, linked) : focus(person))
	);
}
