/*
 * Groups captures by the user's calendar and words how old each one is.
 */
import type { Atom } from '#lib/capture/atoms/atom.ts';
import { formatAge, formatTime, parseTime } from '#lib/time.ts';

/**
 * The lists overlap: a capture of today also stands in thisWeek and in atoms.
 */
type Captures = { atoms: Atom[]; today: Atom[]; thisWeek: Atom[] };

/** Days begin at the user's midnight, and weeks on Sunday. */
export function sortByAge(atoms: Atom[], now = new Date()): Captures {
	// Date carries days below 1 into the month before, so day 2 less 3 still works.
	const midnight = (daysAgo: number) =>
		new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo).getTime();
	const since = (start: number) =>
		atoms.filter((atom) => Number(parseTime(atom.created_at)) >= start);
	// getDay is 0 on Sunday and 3 on Wednesday, exactly the days since the week began.
	return { atoms, today: since(midnight(0)), thisWeek: since(midnight(now.getDay())) };
}

export const captureAge = (createdAt: string, now?: number): string =>
	formatAge(createdAt, { suffix: ' ago', days: (count) => wordDays(count, createdAt) }, now);

/**
 * Six days read "6d ago"; from seven on the date is shown.
 */
function wordDays(count: number, createdAt: string): string {
	if (count === 1) return 'yesterday';
	return count < 7 ? `${count}d ago` : formatTime(createdAt, 'date');
}
