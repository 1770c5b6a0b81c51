import { formatAge, parseTime } from '#lib/time.ts';
import type { Task } from '#lib/tasks/task.ts';
import type { ChecklistItem, FlowItem } from '#lib/tasks/workflow.ts';

export type Staleness = { days: number; label: string; isStale: boolean };

export function stalenessOf({ updated_at }: Pick<Task, 'updated_at'>, now: number): Staleness {
	const updated = parseTime(updated_at);
	const days = updated ? Math.floor((now - updated.getTime()) / (24 * 3600_000)) : 0;
	const label = updated ? formatAge(updated_at, { suffix: ' ago' }, now) : 'no updates yet';
	return { days, label, isStale: days >= 6 };
}

export function progressOf(subtasks: ChecklistItem[]) {
	const done = subtasks.filter(({ status }) => status === 'done').length;
	const total = subtasks.length;
	return { done, total, percent: total ? Math.round((done / total) * 100) : 0 };
}

export type Headline = { headline: string; detail: string };

/** Where a task stands, and what could come next. */
export function taskStatusHeadline(
	{ completed }: Pick<Task, 'completed'>,
	subtasks: ChecklistItem[],
	{ isStale, days }: Pick<Staleness, 'isStale' | 'days'>,
	lastEntry?: Pick<FlowItem, 'type' | 'content'>
): Headline {
	const { percent, total } = progressOf(subtasks);
	if (completed)
		return {
			headline: `Shipped. ${percent}% closed.`,
			detail: 'Keep eyes on regressions or follow-ups.'
		};
	if (isStale)
		return {
			headline: `Stale ${days}d. Needs a next move.`,
			detail: 'Pick one subtask to progress and log it below.'
		};
	if (percent >= 80)
		return {
			headline: `Almost there, ${percent}% complete.`,
			detail: 'Close the final decision or review.'
		};
	if (lastEntry?.type === 'ai_suggestion')
		return {
			headline: 'AI left a hint.',
			detail: lastEntry.content?.slice(0, 160) || 'Follow the last hint.'
		};
	return {
		headline: `Structured: ${total} items, ${percent}% done.`,
		detail: 'Keep logging micro-steps in the timeline.'
	};
}
