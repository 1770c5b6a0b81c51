import { expect, test } from 'vitest';
import { formatTime } from '../time.ts';
import type { Task } from './task.ts';
import {
	countByUrgency,
	shortUrgencyReason,
	sortByUrgency,
	urgencyClass,
	urgencyReason,
	urgencySummary
} from './urgency.ts';

/** A Tuesday */
const now = new Date('2025-06-10T15:00:00');
const thursday = new Date('2025-06-12T15:00:00');

const task = (details: Partial<Task> = {}): Task => ({
	id: 1,
	title: 'Call Ann',
	completed: false,
	created_at: '2025-06-01T10:00:00Z',
	updated_at: '2025-06-01T10:00:00Z',
	user_id: 1,
	...details
});
const said = (label: string) => ({
	source_trace: { kind: 'meeting', label, occurred_at: '2025-06-07T10:00:00Z' }
});
const ai = { ai_generated: true };

test.each<[string, string, Partial<Task>]>([
	['overdue', '1 day overdue', { due_date: '2025-06-09' }],
	['overdue', '9 days overdue', { due_date: '2025-06-01', flagged: true }],
	['due_soon', 'Due today', { due_date: '2025-06-10' }],
	['due_soon', 'Due tomorrow', { due_date: '2025-06-11', flagged: true }],
	['due_soon', `Due ${formatTime(thursday, 'weekday')}`, { due_date: '2025-06-12' }],
	['due_soon', 'Due in 7 days', { due_date: '2025-06-17' }],
	[
		'scheduled',
		`Due ${formatTime(new Date(2025, 5, 18), 'day')}, not yet`,
		{ due_date: '2025-06-18', priority: 'medium' }
	],
	['raised', 'You set this to High', { due_date: '2025-06-20', priority: 'high' }],
	['raised', 'Priority: Highest', { ...ai, priority: 'highest' }],
	['flagged', 'You flagged this', { flagged: true, priority: 'high' }],
	['flagged', 'Flagged', { ...ai, flagged: true }],
	['lowered', 'You set this to Low', { priority: 'low' }],
	['aging', 'Added 9 days ago, no deadline', { ...ai, priority: 'medium' }],
	['aging', 'Added 9 days ago, no deadline', { due_date: 'soon' }],
	['aging', 'said 3 days ago', said(' ')],
	['aging', 'From “Kickoff”: said 3 days ago', said('Kickoff ')]
])('%s: "%s"', (name, reason, details) => {
	expect([urgencyClass(task(details), now), urgencyReason(task(details), now)]).toEqual([
		name,
		reason
	]);
});

test('under its own meeting a task doesn’t name it again', () => {
	const short = (details: Partial<Task>) => shortUrgencyReason(task(details), now);
	expect(short(said('“A”: said'))).toBe('Said 3 days ago');
	expect(short(said(''))).toBe('said 3 days ago');
	expect(short({ ...said('Kickoff'), flagged: true })).toBe('You flagged this');
});

test('the most urgent first, then the earliest deadline or the oldest promise', () => {
	const tasks = [
		{ created_at: '2025-06-05' },
		{ created_at: '2025-06-04' },
		{ priority: 'high', created_at: '2025-06-03' },
		{ priority: 'highest', created_at: '2025-06-04' },
		{ flagged: true },
		{ due_date: '2025-06-11', flagged: true },
		{ due_date: '2025-06-11' },
		{ due_date: '2025-06-10T20:00:00' },
		{ due_date: '2025-06-09' },
		{ due_date: '2025-07-01' },
		{ priority: 'low' }
	].map((details, index) => task({ ...(details as Partial<Task>), id: index + 1 }));
	const sorted = sortByUrgency(tasks, now).map(({ id }) => id);
	expect(sorted).toEqual([9, 8, 6, 7, 5, 3, 4, 2, 1, 10, 11]);
	expect(urgencySummary(countByUrgency(tasks, now))).toBe(
		'1 overdue · 3 due this week · 2 waiting, oldest first'
	);
});
