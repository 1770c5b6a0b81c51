import { parseTime, plainDate } from '#lib/time.ts';

const DAY_MS = 24 * 3600_000;
const NO_DATE = 'No Date';
const INVALID_DATE = 'Invalid Date';

const midnight = (date: Date) => new Date(date.getFullYear(), date.getMonth(), date.getDate());

function labelOf(date: Date, now: Date): string {
	const days = Math.floor((now.getTime() - date.getTime()) / DAY_MS);
	if (days === 0 || midnight(date).getTime() === midnight(now).getTime()) return 'Today';
	if (days === 1) return 'Yesterday';
	return days > 1 && days < 7 ? `${days} days ago` : plainDate(date);
}

/** How long ago a moment was, in whole days of 24 hours; further off, its date. */
export function dayLabel(time: string | null | undefined, now = new Date()): string {
	if (!time || time === NO_DATE) return NO_DATE;
	const date = parseTime(time);
	return date ? labelOf(date, now) : INVALID_DATE;
}

/** The same in days of the calendar. */
export function calendarLabel(time: string | null | undefined, now = new Date()): string {
	const date = parseTime(time);
	if (!date) return dayLabel(time, now);
	// From midnight to noon, so that an hour more or less in a day changes nothing
	const noon = new Date(now.getFullYear(), now.getMonth(), now.getDate(), 12);
	return labelOf(midnight(date), noon);
}

export type DayGroup<Item> = { key: number; label: string; meetings: Item[] };

/** Newest day first, and last what has no day. */
export function groupByDay<Item extends { date?: string | null }>(
	meetings: Item[],
	now = new Date()
): DayGroup<Item>[] {
	const groups = new Map<number, DayGroup<Item>>();
	for (const meeting of meetings) {
		const date = parseTime(meeting.date);
		const key = date ? midnight(date).getTime() : meeting.date ? -Infinity : NaN;
		const group = groups.get(key);
		if (group) group.meetings.push(meeting);
		else groups.set(key, { key, label: calendarLabel(meeting.date, now), meetings: [meeting] });
	}
	const none = groups.get(NaN);
	groups.delete(NaN);
	const days = [...groups.values()].sort((a, b) => (a.key > b.key ? -1 : 1));
	return none ? [...days, none] : days;
}
