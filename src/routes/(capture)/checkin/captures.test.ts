/*
 * Pins down where days and weeks begin for captures, and how their age is worded at each limit.
 */
import { expect, test } from 'vitest';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import { formatTime } from '#lib/time.ts';
import { captureAge, sortByAge } from './captures.ts';

/**
 * Months count from zero, so 4 is May, and local(15) is a Wednesday.
 */
const local = (day: number, hour: number, minute = 0) => new Date(2024, 4, day, hour, minute);

test('days begin at the local midnight, weeks on Sunday', () => {
	const created = {
		saturday: local(11, 23, 59),
		sunday: local(12, 0, 30),
		yesterday: local(14, 23, 59),
		today: local(15, 0)
	};
	const atoms = Object.entries(created).map(
		([id, time]) => ({ id, created_at: time.toISOString() }) as Atom
	);
	const names = (list: Atom[]) => list.map(({ id }) => id);

	const wednesday = sortByAge(atoms, local(15, 18));
	expect(names(wednesday.today)).toEqual(['today']);
	expect(names(wednesday.thisWeek)).toEqual(['sunday', 'yesterday', 'today']);
	// On a Sunday the week is only as old as the day, so Saturday at 23:59 is already outside it.
	const sunday = sortByAge(atoms.slice(0, 2), local(12, 9));
	expect(names(sunday.thisWeek)).toEqual(['sunday']);
});

// A time without a zone counts as UTC, and an offset is honoured: 08:01 at -03:00 is 11:01 UTC, 59
// minutes before noon.
test.each([
	['2024-05-10T11:59:01Z', 'just now'],
	['2024-05-10T11:59:00', '1m ago'],
	['2024-05-10T08:01:00-03:00', '59m ago'],
	['2024-05-09T12:00:01', '23h ago'],
	['2024-05-09T12:00:00', 'yesterday'],
	['2024-05-03T12:00:01', '6d ago'],
	['2024-05-03T12:00:00', formatTime('2024-05-03T12:00:00', 'date')]
])('a capture of %s is from %j', (created, age) => {
	expect(captureAge(created, Date.parse('2024-05-10T12:00:00Z'))).toBe(age);
});
