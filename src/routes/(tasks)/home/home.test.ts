import { expect, test, vi } from 'vitest';
import type { Task } from '#lib/tasks/task.ts';
import { Backlog } from './backlog.svelte.ts';
import { activityText, dashboardItem } from './dashboard-item.ts';
import { Home, numbersOf } from './home.svelte.ts';
import { reminderDueText, reminderLink } from './reminders.svelte.ts';
import { TickedTask } from './ticked-task.svelte.ts';

const now = Date.parse('2026-03-05T12:00:00Z');
const at = (seconds: number) => new Date(now + seconds * 1000).toISOString();
const minute = 60;
const hour = 60 * minute;

test.each([
	[-1, 'Overdue'],
	[20, 'Due in 0m'],
	[59 * minute, 'Due in 59m'],
	[59 * minute + 40, 'Due in 1h'],
	[23 * hour + 40 * minute, 'Due tomorrow'],
	[36 * hour, 'Due in 2 days']
])('a reminder %i seconds ahead reads "%s"', (seconds, text) => {
	expect(reminderDueText({ id: 1, message: '', scheduled_for: at(seconds) }, now)).toBe(text);
});

test.each([
	['task', 7, '/tasks/7'],
	['meeting', '7', '/meeting/7'],
	['document', 7, '/documents/7'],
	['task', null, '/flow'],
	['habit', 7, '/flow']
])('a reminder about a %s with the id %s leads to %s', (kind, id, link) => {
	const about = { related_entity_type: kind, related_entity_id: id };
	expect(reminderLink({ id: 1, message: '', scheduled_for: at(0), ...about })).toBe(link);
});

test.each([
	[23 * hour, 'Active today'],
	[47 * hour, 'Active yesterday'],
	[48 * hour, 'Last touched 2 days ago'],
	[-hour, 'Active today']
])('what was touched %i seconds ago reads "%s"', (seconds, text) => {
	expect(activityText({ lastActivityAt: at(-seconds), createdAt: at(-1e7) }, now)).toBe(text);
});

const task = (id: number, details: object = {}) =>
	dashboardItem({ id, title: `Task ${id}`, completed: false, ...details } as Task);

test('the chips count what is left, and what is put aside comes back with its day', () => {
	vi.useFakeTimers();
	const items = [task(1, { badge: 'flagged' }), task(2, { badge: 'stale' })];
	const open = () => new Backlog(items, { flagged: 2, stale: 1 });
	const labels = (backlog: Backlog) => backlog.chips.map(({ label }) => label);

	const backlog = open();
	expect(labels(backlog)).toEqual(['All', 'Flagged 2', 'Future', 'Stale 1']);
	backlog.putAside(1, 1);
	backlog.putAside(2, 3);
	expect(backlog.shown).toEqual([]);
	expect(labels(backlog)).toEqual(['All', 'Flagged 1', 'Future', 'Stale']);
	vi.advanceTimersByTime(25 * hour * 1000);
	expect(open().shown.map(({ id }) => id)).toEqual([1]);
	vi.useRealTimers();
});

test('ticks follow one another, and the last one holds', async () => {
	const saved: string[] = [];
	const answer = (name: string, completed: boolean) => async (id: number) => {
		saved.push(name);
		return { id, completed } as Task;
	};
	const ticked = new TickedTask(task(1), {
		completeTask: answer('complete', true),
		reopenTask: answer('reopen', false)
	});
	ticked.completed = true;
	ticked.completed = false;
	expect(ticked.completed).toBe(false);
	await vi.waitFor(() => expect(saved).toEqual(['complete', 'reopen']));

	ticked.completed = true;
	await vi.waitFor(() => expect(saved).toHaveLength(3));
	expect(ticked.completed).toBe(true);
});

test('numbers that are missing or null count as none', () => {
	const statistics = {
		atoms_processed: { score: null, this_week: null, breakdown: null },
		current_period: { captured_thoughts: 3, completed_tasks: null },
		trends: null
	};
	const numbers = numbersOf(statistics as never);
	expect(numbers.points).toEqual({
		score: 0,
		this_week: 0,
		breakdown: { captured: 0, activated: 0, completed: 0 }
	});
	expect(numbers.counts).toMatchObject({
		captured_thoughts: 3,
		completed_tasks: 0,
		new_meetings: 0
	});
	expect(numbers.trends.completed_tasks_week).toBe(0);
	expect(numbers.isEmpty).toBe(false);
});

test('a silent part holds up no other, and what failed isn’t empty', async () => {
	vi.useFakeTimers();
	const home = new Home();
	const opening = home.open({
		statistics: new Promise(() => {}),
		dashboard: Promise.reject(new Error('No')),
		reminders: Promise.resolve([])
	});
	await vi.advanceTimersByTimeAsync(3000);
	await opening;
	expect([home.isOpen, home.isEmpty, home.isQuiet]).toEqual([true, false, false]);
	expect(home.reminders.data?.list).toEqual([]);
	vi.useRealTimers();
});
