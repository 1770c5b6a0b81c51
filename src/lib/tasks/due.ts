import { parseTime } from '../time.ts';

const DAY_MS = 24 * 3600_000;

const picked = /^(\d{4}-\d\d-\d\d)(?:[T ]00:00(?::00(?:\.0+)?)?(?:Z|[+-]00:?00)?)?$/i;

/** The calendar day that somebody picked: a bare date, or midnight in UTC or without a zone. */
export const pickedDay = (text: string | null | undefined) => picked.exec(text ?? '')?.[1];

/** When a task is due. A picked day begins at midnight here, wherever "here" is. */
export function dueTime(text: string | null | undefined): Date | null {
	const day = pickedDay(text);
	const time = parseTime(text);
	return time && day ? new Date(`${day}T00:00`) : time;
}

const startOfDay = (time: Date | number) => new Date(time).setHours(0, 0, 0, 0);

/** Calendar days from one time to another; a day that is an hour short or long is one as well. */
export const daysBetween = (from: Date | number, to: Date | number) =>
	Math.round((startOfDay(to) - startOfDay(from)) / DAY_MS);

/** Below 0 when the task is overdue; null without a due date. */
export function daysUntilDue(text: string | null | undefined, now: Date | number): number | null {
	const due = dueTime(text);
	return due && daysBetween(now, due);
}

/** The due date in a few words, as home and the daily loop show it. */
export function dueText(text: string | null | undefined, now: Date | number = Date.now()): string {
	const days = daysUntilDue(text, now);
	if (days === null) return 'No deadline';
	if (days < 0) return `Overdue by ${-days} days`;
	return ['Due today', 'Due tomorrow'][days] ?? `Due in ${days} days`;
}

/** The calendar day of a due date as a date picker takes it: "2026-03-14", or nothing. */
export function dueDay(text: string | null | undefined): string {
	const due = dueTime(text);
	if (!due) return '';
	const [month, day] = [due.getMonth() + 1, due.getDate()].map((n) => String(n).padStart(2, '0'));
	return `${due.getFullYear()}-${month}-${day}`;
}
