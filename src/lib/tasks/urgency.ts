import { formatTime, parseTime } from '../time.ts';
import { daysBetween, daysUntilDue, dueTime } from './due.ts';
import {
	isFlaggedByUser,
	isPrioritySetByUser,
	isPriorityUnset,
	sourceTime,
	type Task
} from './task.ts';

/** Why a task deserves attention, the most urgent first. */
const urgencyClasses = [
	'overdue',
	'due_soon',
	'flagged',
	'raised',
	'aging',
	'scheduled',
	'lowered'
] as const;

export type UrgencyClass = (typeof urgencyClasses)[number];

const DUE_SOON_DAYS = 7;

export function urgencyClass(task: Task, now: Date): UrgencyClass {
	const days = daysUntilDue(task.due_date, now);
	if (days !== null && days <= DUE_SOON_DAYS) return days < 0 ? 'overdue' : 'due_soon';
	if (task.flagged) return 'flagged';
	const priority = isPriorityUnset(task) ? null : task.priority;
	if (priority === 'high' || priority === 'highest') return 'raised';
	if (days !== null) return 'scheduled';
	return priority === null || priority === 'medium' ? 'aging' : 'lowered';
}

const countOfDays = (count: number) => `${count} ${count === 1 ? 'day' : 'days'}`;

function priorityReason(task: Task): string {
	const text = task.priority!;
	const level = text.charAt(0).toUpperCase() + text.slice(1);
	return isPrioritySetByUser(task) ? `You set this to ${level}` : `Priority: ${level}`;
}

function dueSoonReason(task: Task, now: Date): string {
	const days = daysUntilDue(task.due_date, now)!;
	if (days === DUE_SOON_DAYS) return `Due in ${countOfDays(days)}`;
	return (
		['Due today', 'Due tomorrow'][days] ?? `Due ${formatTime(dueTime(task.due_date), 'weekday')}`
	);
}

/** Where an aging task came from, in front of when that was. */
function lead({ source_trace }: Task): string {
	const label = source_trace?.label?.trim();
	return label ? `From “${label}”: ` : '';
}

function agingReason(task: Task, now: Date): string {
	const age = countOfDays(daysBetween(sourceTime(task), now));
	return parseTime(task.source_trace?.occurred_at)
		? `${lead(task)}said ${age} ago`
		: `Added ${age} ago, no deadline`;
}

const reasons: Record<UrgencyClass, (task: Task, now: Date) => string> = {
	overdue: (task, now) => `${countOfDays(-daysUntilDue(task.due_date, now)!)} overdue`,
	due_soon: dueSoonReason,
	flagged: (task) => (isFlaggedByUser(task) ? 'You flagged this' : 'Flagged'),
	raised: priorityReason,
	aging: agingReason,
	scheduled: (task) => `Due ${formatTime(dueTime(task.due_date), 'day')}, not yet`,
	lowered: priorityReason
};

export const urgencyReason = (task: Task, now: Date) => reasons[urgencyClass(task, now)](task, now);

/** The same without the source, for a task that stands under its own meeting. */
export function shortUrgencyReason(task: Task, now: Date): string {
	const reason = urgencyReason(task, now);
	const source = lead(task);
	if (!source || !reason.startsWith(source)) return reason;
	const rest = reason.slice(source.length);
	return rest.charAt(0).toUpperCase() + rest.slice(1);
}

const byDueTime: UrgencyClass[] = ['overdue', 'due_soon', 'scheduled'];

export function sortByUrgency(tasks: Task[], now: Date): Task[] {
	return tasks
		.map((task) => {
			const urgency = urgencyClass(task, now);
			return {
				task,
				rank: urgencyClasses.indexOf(urgency),
				time: byDueTime.includes(urgency) ? dueTime(task.due_date)!.getTime() : sourceTime(task)
			};
		})
		.sort((a, b) => a.rank - b.rank || a.time - b.time || a.task.id - b.task.id)
		.map(({ task }) => task);
}

export type UrgencyCounts = Record<UrgencyClass, number>;

export function countByUrgency(tasks: Task[], now: Date): UrgencyCounts {
	const counts = Object.fromEntries(urgencyClasses.map((name) => [name, 0])) as UrgencyCounts;
	for (const task of tasks) counts[urgencyClass(task, now)]++;
	return counts;
}

export const urgencySummary = ({ overdue, due_soon, aging }: UrgencyCounts) =>
	`${overdue} overdue · ${due_soon} due this week · ${aging} waiting, oldest first`;
