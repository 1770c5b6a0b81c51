import { afterEach, expect, test, vi } from 'vitest';
import { daysUntilDue, dueDay, dueText } from './due.ts';

afterEach(() => vi.unstubAllEnvs());

const [west, east, home] = ['America/Los_Angeles', 'Asia/Tokyo', 'Europe/Copenhagen'];

test.each([
	// A picked day is that day everywhere
	[west, '2025-03-14', '2025-03-14'],
	[west, '2025-03-14T00:00:00.000Z', '2025-03-14'],
	[west, '2025-03-14 00:00:00', '2025-03-14'],
	[west, '2025-03-14T00:00:00+00:00', '2025-03-14'],
	[east, '2025-03-14T00:00:00Z', '2025-03-14'],
	// Any other time is a moment, with a day of its own in each place
	[west, '2025-03-14T05:00:00Z', '2025-03-13'],
	[west, '2025-03-14T05:00:00', '2025-03-13'],
	[east, '2025-03-14T20:00:00Z', '2025-03-15'],
	[home, '2025-03-14T00:00:00+09:00', '2025-03-13'],
	[home, 'soon', ''],
	[home, null, '']
])('in %s, %j is due on "%s"', (zone, due, day) => {
	vi.stubEnv('TZ', zone);
	expect(dueDay(due)).toBe(day);
});

test.each([
	['2025-10-25T12:00:00', '2025-10-27', 2],
	['2025-10-27T12:00:00', '2025-10-25', -2],
	['2025-03-31T00:30:00', '2025-03-30', -1],
	['2025-03-29T23:59:00', '2025-03-30', 1],
	['2025-06-01T23:59:00', '2025-06-01T23:59:59+02:00', 0]
])('across a changed clock: at %s, %s is %d days away', (now, due, days) => {
	vi.stubEnv('TZ', home);
	expect(daysUntilDue(due, new Date(now))).toBe(days);
});

test.each([
	[null, 'No deadline'],
	['2025-06-08', 'Overdue by 2 days'],
	['2025-06-09', 'Overdue by 1 days'],
	['2025-06-10', 'Due today'],
	['2025-06-11', 'Due tomorrow'],
	['2025-06-12', 'Due in 2 days']
])('%s reads "%s"', (due, text) => {
	expect(dueText(due, new Date('2025-06-10T15:00:00'))).toBe(text);
});
