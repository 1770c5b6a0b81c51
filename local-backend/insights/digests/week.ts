/*
 * Builds the script of a spoken weekly summary: what a person captured and finished in the last
 * seven days, then what is due soon. tellWeek gathers and sorts the three lists, and the small
 * helpers turn counts, titles and due days into words for the ear.
 */
import { atomsOf } from '../../capture/atoms.ts';
import { tasksOf } from '../../capture/commits.ts';
import { dayCounter } from '../../days.ts';
import { dueCounter } from '../../tasks/dashboard.ts';
import { taskTable, workOf } from '../../tasks/tasks.ts';
import { fullName, type Person } from '../../world.ts';
import { isMerged } from '../tidying.ts';

const WEEK = 7;
const TOLD_EACH = 4;

const numbers = ['none', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine'];
const numberOf = (count: number) => numbers[count] ?? String(count);

/** As a sentence of its own, so that the voice takes a breath. */
const sentence = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`);

/**
 * Reads out at most four titles and counts the rest: six titles give four sentences and “And two
 * more.”
 */
function listed(titles: string[]): string {
	const rest = titles.length - TOLD_EACH;
	const told = titles.slice(0, TOLD_EACH).map(sentence);
	return [...told, ...(rest > 0 ? [`And ${numberOf(rest)} more.`] : [])].join(' ');
}

/**
 * Only 0 and 1 find a fixed phrase. From 2 on the count is spelled out, so 3 gives “due in three
 * days”.
 */
function dueOn(days: number): string {
	if (days < 0) return 'overdue';
	return ['due today', 'due tomorrow'][days] ?? `due in ${numberOf(days)} days`;
}

const titleOf = ({ title }: { title: string }) => title;

/** Somebody's last seven days in spoken words; nothing when nothing happened in them. */
export function tellWeek(person: Person): string | undefined {
	const dayOf = dayCounter(person);
	const today = dayOf(Date.now());
	// Compares day numbers, not hours: if today is day 100, day 94 still counts and day 93
	// doesn't.
	const isThisWeek = (time: string | null) => !!time && today - dayOf(time) < WEEK;

	const atoms = atomsOf(person).filter((atom) => !isMerged(person, atom));
	const captured = atoms
		.filter((atom) => isThisWeek(atom.created_at))
		.sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at));
	const finished = [
		...taskTable.list((task) => task.completed_by === person.id && isThisWeek(task.completed_at)),
		// What became a task is told as one
		...atoms.filter(
			(atom) => atom.status === 'completed' && isThisWeek(atom.updated_at) && !tasksOf(atom).length
		)
	];
	// Tasks that are merely due don't make a summary on their own.
	if (!captured.length && !finished.length) return;

	const daysUntilDue = dueCounter(person);
	// Overdue tasks have negative days, so they pass the limit and are told first.
	const due = workOf(person)
		.filter((task) => !task.completed && daysUntilDue(task) < WEEK)
		.sort((a, b) => daysUntilDue(a) - daysUntilDue(b));
	const told = (opening: string, noun: string, titles: string[]) => {
		if (!titles.length) return `${opening} nothing.`;
		const things = `${noun}${titles.length === 1 ? '' : 's'}`;
		return `${opening} ${numberOf(titles.length)} ${things}. ${listed(titles)}`;
	};
	return [
		`Hello ${person.first_name || fullName(person)}. This is your week.`,
		told('You captured', 'thought', captured.map(titleOf)),
		told('You finished', 'thing', finished.map(titleOf)),
		told(
			'Coming up:',
			'task',
			due.map((task) => `${task.title}, ${dueOn(daysUntilDue(task))}`)
		),
		'Have a good week.'
	].join(' ');
}
