import type { FlowItem } from '#lib/tasks/workflow.ts';
import { parseTime } from '#lib/time.ts';

export type Thread = { entry: FlowItem; replies: FlowItem[] };

/** Only one level of replies: what answers a reply isn't shown. */
export function threadFlowItems(entries: FlowItem[]): Thread[] {
	const threads = new Map(entries.map((entry) => [entry.id, { entry, replies: [] as FlowItem[] }]));
	const top: Thread[] = [];
	for (const thread of threads.values()) {
		const parent = threads.get(thread.entry.parent_flow_item_id ?? NaN);
		if (parent) parent.replies.push(thread.entry);
		else top.push(thread);
	}
	return top;
}

/** The text without the list of actions that the strip shows as buttons. */
export const withoutActions = (content: string | null | undefined) =>
	(content ?? '').replace(/\r?\n---\r?\n(?:proposed|suggested) actions[\s\S]*$/i, '').trim();

/** "Friday, December 25"; nothing for a time that can't be read. */
export const dayOf = ({ created_at }: FlowItem) =>
	parseTime(created_at)?.toLocaleDateString('en-US', {
		weekday: 'long',
		month: 'long',
		day: 'numeric'
	}) ?? '';

export const clockOf = ({ created_at }: FlowItem) =>
	parseTime(created_at)?.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' }) ?? '';

/** Unlike the words for it, a day's key tells the years apart. */
export const dayKeyOf = ({ created_at }: FlowItem) => parseTime(created_at)?.toDateString() ?? '';
