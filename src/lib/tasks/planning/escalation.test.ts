import { expect, test } from 'vitest';
import type { Task } from '../task.ts';
import { byEscalation, escalationOf, ordinal, reasonOf } from './escalation.ts';

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3600_000).toISOString();
const daysAgo = (days: number) => hoursAgo(days * 24 + 1);

const task = (details: Partial<Task>) =>
	({ id: 1, title: 'Call Ann', updated_at: daysAgo(0), ...details }) as Task;

const allAtOnce = {
	priority: 'high',
	flagged: true,
	staleness: 'stale',
	due_date: daysAgo(3)
} as const;

test.each<[string, string | undefined, number, Partial<Task>]>([
	['none', undefined, 4, {}],
	['none', undefined, 4, { due_date: hoursAgo(20) }],
	['late', '1 day past due', 7, { due_date: hoursAgo(30) }],
	['late', '1 day past due', 7, { due_date: hoursAgo(30).slice(0, 19) }],
	['late', '3 days past due', 46, allAtOnce],
	['late', 'check-in missed 2 days ago', 8, { next_check_in_at: daysAgo(2) }],
	['late', '1 days without a touch', 29, { staleness: 'superstale', updated_at: daysAgo(1) }],
	['none', '9 days quiet', 14, { staleness: 'stale', last_human_activity_at: daysAgo(9) }],
	['escalating', '12th nudge, unanswered', 484, { unacknowledged_nudges: 12 }],
	[
		'dormant',
		'dormant, 80 days quiet',
		-941,
		{ staleness: 'dormant', unacknowledged_nudges: 1, flagged: true, updated_at: daysAgo(80) }
	],
	['dormant', 'dormant', -996, { staleness: 'dormant', updated_at: undefined }],
	['none', undefined, 4, { priority: 'highest' }],
	['none', undefined, 0, { priority: 'low' }]
])('%s: %s, rank %d', (level, label, rank, details) => {
	expect(escalationOf(task(details))).toMatchObject({ level, rank });
	expect(escalationOf(task(details)).label).toBe(label);
});

test('a reason names all that speaks for a card, and where that stands', () => {
	const details = { check_in_reason: 'Ann waits.', due_date: daysAgo(1), unacknowledged_nudges: 2 };
	const { text, sources } = reasonOf(task(details))!;
	expect(text).toBe('Ann waits. Due 1 day ago. 2nd nudge went unanswered.');
	expect(sources.map(({ label }) => label)).toEqual(['check-in', 'due date', 'nudge log']);
	expect(reasonOf(task({}))).toBeUndefined();
});

test('the higher rank goes first, then the longer silence, then the lower number', () => {
	const card = (id: string, rank: number, staleness_days?: number) => ({
		id,
		escalation: { level: 'none' as const, rank, staleness_days, unacknowledged_nudges: 0 }
	});
	const cards = [
		card('b', 1),
		card('a', 1),
		card('10', 4),
		card('9', 4),
		card('8', 4, 0),
		card('7', 5)
	];
	expect(cards.sort(byEscalation).map(({ id }) => id)).toEqual(['7', '8', '9', '10', 'a', 'b']);
});

test('ordinals', () => {
	const said = [1, 2, 3, 4, 10, 11, 12, 13, 21, 112].map(ordinal).join(' ');
	expect(said).toBe('1st 2nd 3rd 4th 10th 11th 12th 13th 21st 112th');
});
