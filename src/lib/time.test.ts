import { expect, test, vi } from 'vitest';
import { formatAge, formatLength, formatTime, parseTime } from './time.ts';

test.each([
	['2026-03-05T10:00:00', '2026-03-05T10:00:00.000Z'],
	['2026-03-05 10:00:00.123456', '2026-03-05T10:00:00.123Z'],
	['2026-03-05T10:00:00Z', '2026-03-05T10:00:00.000Z'],
	['2026-03-05T10:00:00-05:00', '2026-03-05T15:00:00.000Z'],
	['2026-03-05T10:00:00+0200', '2026-03-05T08:00:00.000Z'],
	['2026-03-05', '2026-03-05T00:00:00.000Z'],
	['soon', undefined],
	['', undefined]
])('%j is read as %s', (text, iso) => {
	expect(parseTime(text)?.toISOString()).toBe(iso);
});

test.each(['America/New_York', 'Pacific/Auckland'])('a due day is that day in %s', (zone) => {
	vi.stubEnv('TZ', zone);
	expect(formatTime('2026-03-05', 'day')).toContain('5');
	vi.unstubAllEnvs();
});

test.each([
	[7.9, '0:07'],
	[750, '12:30'],
	[3723, '1:02:03'],
	[Infinity, '0:00'],
	[NaN, '0:00']
])('%d seconds read %s', (seconds, text) => {
	expect(formatLength(seconds)).toBe(text);
});

test.each([
	['2024-05-10T12:00:30Z', 'just now'],
	['2024-05-10T11:59:00', '1m'],
	['2024-05-10T08:01:00-03:00', '59m'],
	['2024-05-10T11:00:00', '1h'],
	['2024-05-09T12:00:01', '23h'],
	['2024-05-03T12:00:00', '7d'],
	['soon', '']
])('%s was %j ago', (time, age) => {
	expect(formatAge(time, {}, Date.parse('2024-05-10T12:00:00Z'))).toBe(age);
});
