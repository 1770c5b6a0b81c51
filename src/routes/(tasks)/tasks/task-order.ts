import { daysUntilDue } from '#lib/tasks/due.ts';
import { priorityRank, sourceTime, type Task } from '#lib/tasks/task.ts';
import { sortByUrgency } from '#lib/tasks/urgency.ts';
import { parseTime } from '#lib/time.ts';

export const taskSortOptions = [
	{
		value: 'urgency',
		label: 'Urgency',
		rule: 'Overdue first, then what you flagged or raised, then the oldest thing you agreed to.'
	},
	{ value: 'due_date', label: 'Deadline', rule: 'Dated tasks by date. Undated tasks last.' },
	{
		value: 'priority',
		label: 'Priority',
		rule: 'By the priority on the task. Rows nobody gave one sort last.'
	},
	{ value: 'recent', label: 'Recently added', rule: 'Newest first.' }
] as const;

export type TaskSort = (typeof taskSortOptions)[number]['value'];

/** Sorts by the first number, then the second; each is worked out once for a task. */
function sortBy(tasks: Task[], keysOf: (task: Task) => [number, number, number]): Task[] {
	return tasks
		.map((task) => ({ task, keys: keysOf(task) }))
		.sort((a, b) => {
			const differs = a.keys.findIndex((key, i) => key !== b.keys[i]);
			return differs === -1 ? 0 : a.keys[differs]! - b.keys[differs]!;
		})
		.map(({ task }) => task);
}

export function sortTasks(tasks: Task[], sort: TaskSort, now: Date): Task[] {
	switch (sort) {
		case 'urgency':
			return sortByUrgency(tasks, now);
		case 'due_date':
			return sortBy(tasks, (task) => [
				daysUntilDue(task.due_date, now) ?? Infinity,
				sourceTime(task),
				task.id
			]);
		case 'priority':
			return sortBy(tasks, (task) => [-(priorityRank(task) ?? -1), sourceTime(task), task.id]);
		case 'recent':
			return sortBy(tasks, (task) => [-(parseTime(task.created_at)?.getTime() ?? 0), -task.id, 0]);
	}
}
