import { Hono } from 'hono';
import type {
	BacklogCategory,
	DashboardTask,
	TaskDashboard
} from '../../src/lib/tasks/dashboard.ts';
import { pickedDay } from '../../src/lib/tasks/due.ts';
import { isPriorityUnset } from '../../src/lib/tasks/task.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { DAY_MS, dayCounter } from '../days.ts';
import type { Person } from '../world.ts';
import { checklistOf } from './checklist.ts';
import { stalenessOf, taskRecord } from './record.ts';
import { tasksFor, workOf, type TaskRow } from './tasks.ts';

const AT_MOST = 5;
const BACKLOG_EACH = 10;
const FAR_OUT_DAYS = 14;

/** Days until a task is due, by its reader's calendar; none without a date. */
export function dueCounter(person: Person) {
	const dayOf = dayCounter(person);
	const today = dayOf(Date.now());
	return ({ due_date }: TaskRow): number => {
		if (!due_date) return Infinity;
		const day = pickedDay(due_date);
		return (day ? Date.parse(day) / DAY_MS : dayOf(due_date)) - today;
	};
}

/** Why a task can't wait, the strongest reason first. */
const reasons = ['overdue', 'due_today', 'due_soon', 'in_focus', 'high_priority'] as const;

function reasonFor(task: TaskRow, days: number): (typeof reasons)[number] | undefined {
	if (days < 0) return 'overdue';
	if (days === 0) return 'due_today';
	if (days <= 2) return 'due_soon';
	if (task.flagged) return 'in_focus';
	if (!isPriorityUnset(task) && task.priority?.startsWith('high')) return 'high_priority';
}

const isSmall = (task: TaskRow) =>
	(task.description ?? '').length < 40 && checklistOf(task).length === 0;

/** Two that have waited longest, and two that are still fresh. */
function mixed(tasks: TaskRow[]): DashboardTask[] {
	const oldest = tasks.slice(0, 2);
	const newest = tasks.slice(2).slice(-2);
	return [
		...oldest.map((task) => ({ ...taskRecord(task), list_badge: 'oldest' })),
		...newest.map((task) => ({ ...taskRecord(task), list_badge: 'newest' }))
	];
}

function categoryOf(task: TaskRow, days: number): BacklogCategory | undefined {
	if (task.flagged) return 'flagged';
	if (days > FAR_OUT_DAYS && days < Infinity) return 'future';
	if (['stale', 'superstale', 'dormant'].includes(stalenessOf(task))) return 'stale';
}

export function dashboardOf(person: Person): TaskDashboard {
	const daysUntilDue = dueCounter(person);
	const open = workOf(person)
		.filter((task) => !task.completed)
		.sort((a, b) => Date.parse(a.created_at) - Date.parse(b.created_at));

	const urgent = open
		.flatMap((task) => {
			const days = daysUntilDue(task);
			const reason = reasonFor(task, days);
			return reason ? { task, reason, days } : [];
		})
		.sort((a, b) => reasons.indexOf(a.reason) - reasons.indexOf(b.reason) || a.days - b.days || 0)
		.slice(0, AT_MOST);
	const taken = new Set(urgent.map(({ task }) => task));
	const others = open.filter((task) => !taken.has(task));

	const backlog = Object.groupBy(
		others.flatMap((task) => {
			const badge = categoryOf(task, daysUntilDue(task));
			return badge ? { task, badge } : [];
		}),
		({ badge }) => badge
	);
	const { flagged = [], future = [], stale = [] } = backlog;
	return {
		do_next: urgent.map(({ task, reason }) => ({ ...taskRecord(task), do_next_tag: reason })),
		quick_tasks: mixed(others.filter(isSmall)),
		focus_tasks: mixed(others.filter((task) => !isSmall(task))),
		backlog_tasks: [flagged, future, stale].flatMap((entries) =>
			entries.slice(0, BACKLOG_EACH).map(({ task, badge }) => ({ ...taskRecord(task), badge }))
		),
		backlog_counts: { flagged: flagged.length, future: future.length, stale: stale.length }
	};
}

export const dashboard = new Hono<Signed>();

dashboard.get('/api/v1/tasks/dashboard', signedIn, (c) => {
	const person = c.get('person');
	const all = c.req.query('include_all') === 'true';
	return c.json({
		...dashboardOf(person),
		...(all && { all_tasks: tasksFor(person).map(taskRecord) })
	} satisfies TaskDashboard);
});
