/*
 * Pins the limits at which the readings change, with values on or right beside them. Only the
 * opening or a telling part of each sentence is compared, so the rest can be reworded freely.
 */
import { expect, test } from 'vitest';
import {
	commitRateBand,
	commitRateReading,
	methodReading,
	sharePercent,
	streakReading
} from './readings.ts';

// 70 and 50 themselves belong to the lower band, and a missing rate reads like 0.
test.each([
	[70.1, 'Strong', 'Excellent'],
	[70, 'Steady', 'Good'],
	[50, 'Room to grow', 'Many captures are still uncommitted'],
	[undefined, 'Room to grow', 'Many captures are still uncommitted']
])('a commit rate of %s', (commit_rate, label, opening) => {
	expect(commitRateBand(commit_rate).label).toBe(label);
	expect(commitRateReading({ commit_rate })).toContain(opening);
});

test.each([
	[7, 'Strong streak'],
	[6, 'Building momentum'],
	[0, 'Start a streak today']
])('a streak of %i', (current_streak, opening) =>
	expect(streakReading({ current_streak })).toContain(opening)
);

// 11 is more than twice 5, but 10 is not.
test.each([
	[11, 5, 'mostly by voice'],
	[10, 5, 'A good balance'],
	[5, 11, 'You prefer typing'],
	[0, 0, 'A good balance']
])('%i said and %i typed', (total_voice_captures, total_text_captures, reading) =>
	expect(methodReading({ total_voice_captures, total_text_captures })).toContain(reading)
);

test('a share of nothing is none', () => {
	expect([sharePercent(1, 3), sharePercent(0, 0), sharePercent()]).toEqual([33, 0, 0]);
});
