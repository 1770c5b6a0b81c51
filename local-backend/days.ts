import type { Person } from './world.ts';

export const DAY_MS = 24 * 3600_000;

/** Numbers a day by the person's own calendar, so that neighbouring days differ by one. */
export function dayCounter({ timezone }: Person) {
	const format = new Intl.DateTimeFormat('en-CA', { timeZone: timezone });
	return (time: number | string) => Date.parse(format.format(new Date(time))) / DAY_MS;
}

/** The date of a numbered day, such as "2026-03-14". */
export const dateOf = (day: number) => new Date(day * DAY_MS).toISOString().slice(0, 10);

const weekdays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];
const ahead = new Map([
	['today', 0],
	['tonight', 0],
	['tomorrow', 1],
	['next week', 7]
]);

/** The day that was meant by a spoken name, such as "friday". */
export function dayNamed(name: string, today: number): number | null {
	const weekday = weekdays.indexOf(name.toLowerCase());
	// The first of all days was a Thursday
	const toWeekday = (weekday + 7 - ((today + 4) % 7)) % 7 || 7;
	const days = weekday < 0 ? ahead.get(name.toLowerCase()) : toWeekday;
	return days === undefined ? null : today + days;
}
