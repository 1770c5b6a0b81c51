import { expect, test } from 'vitest';
import { dayLabel, groupByDay } from './days.ts';

const now = new Date(2026, 2, 12, 8);
const at = (day: number, hour: number) => new Date(2026, 2, day, hour).toISOString();

test.each([
	['', 'No Date'],
	['No Date', 'No Date'],
	['soon', 'Invalid Date'],
	[at(11, 23), 'Today'],
	[at(11, 7), 'Yesterday'],
	[at(9, 8), '3 days ago'],
	[at(5, 8), '05/03/2026'],
	[at(12, 20), 'Today'],
	[at(13, 20), '13/03/2026']
])('%s reads %s', (time, label) => expect(dayLabel(time, now)).toBe(label));

test('days of the calendar come newest first, then what has none', () => {
	const dates = [null, 'soon', at(11, 23), at(12, 7), at(11, 1), at(2, 1), at(13, 1)];
	const groups = groupByDay(
		dates.map((date, id) => ({ id, date })),
		now
	);
	expect(groups.map(({ label, meetings }) => [label, ...meetings.map(({ id }) => id)])).toEqual([
		['13/03/2026', 6],
		['Today', 3],
		['Yesterday', 2, 4],
		['02/03/2026', 5],
		['Invalid Date', 1],
		['No Date', 0]
	]);
});
