import type { AtomType } from '../../src/lib/capture/atoms/atom.ts';
import { dayIn, sentencesOf, titleOf, typeOf } from '../capture/thoughts.ts';

/** One stretch of speech, or a paragraph of notes, which has no time. */
export type Segment = {
	id: number;
	/** In seconds into the recording */
	start: number | null;
	end: number | null;
	/** As the transcription tells voices apart */
	speaker: string | null;
	text: string;
};

/** "00:01:05" */
export const clockTime = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 19);

/** One sentence, and what it is good for. */
export type Finding = {
	type: AtomType;
	title: string;
	/** Who was addressed by name */
	person: string | null;
	due_date: string | null;
	segment: Segment;
};

const DAY = 24 * 3600_000;
const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];

/** The date that was meant by a day's name. */
function dateOf(day: string | undefined, spoken: Date): string | null {
	if (!day) return null;
	const weekday = weekdays.indexOf(day);
	const fixed: Record<string, number> = { tomorrow: 1, 'next week': 7 };
	const ahead = weekday < 0 ? (fixed[day] ?? 0) : (weekday - spoken.getUTCDay() + 7) % 7 || 7;
	return new Date(spoken.getTime() + ahead * DAY).toISOString().slice(0, 10);
}

/** Reads the sentences of a conversation. The people in it are known by their first names. */
export function readConversation(segments: Segment[], people: string[], spoken: Date): Finding[] {
	const called = people.length ? new RegExp(`^(${people.join('|')}), `) : /$^/;
	return segments.flatMap((segment) =>
		sentencesOf(segment.text).map((sentence) => {
			const person = called.exec(sentence)?.[1] ?? null;
			const said = person ? sentence.slice(person.length + 2) : sentence;
			const title = titleOf(said);
			return {
				type: typeOf(said),
				title: title[0]!.toUpperCase() + title.slice(1),
				person,
				due_date: dateOf(dayIn(said), spoken),
				segment
			};
		})
	);
}

const subjects: [string, RegExp][] = [
	['Budget', /\b(budget|costs?|prices?|pricing|offers?|invoices?|thousand)\b/i],
	['Schedule', /\b(deadline|weeks?|months?|spring|autumn|milestones?|opens?|ready)\b/i],
	['Design', /\b(design|drafts?|drawings|pictures?|typeface|page)\b/i],
	['Texts', /\b(texts?|translate|wording|headlines?)\b/i],
	['Customers', /\b(customers?|clients?|guests|people)\b/i],
	['Team', /\b(team|hiring|workshop|planning)\b/i]
];

/** What a conversation was mostly about. */
export function topicsOf(segments: Segment[]): string[] {
	const counted = subjects.map(([name, words]) => ({
		name,
		count: segments.filter(({ text }) => words.test(text)).length
	}));
	return counted
		.filter(({ count }) => count)
		.sort((a, b) => b.count - a.count)
		.slice(0, 4)
		.map(({ name }) => name);
}
