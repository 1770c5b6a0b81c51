import { Table } from '../store.ts';
import type { TaskRow } from './tasks.ts';

/** One entry in the conversation about a task; without an author it is the assistant's. */
type FlowRow = {
	id: number;
	task_id: number;
	type: 'ai_suggestion';
	content: string;
	created_by_user_id: number | null;
	created_at: string;
};

const table = new Table<FlowRow>('task_flow');

export const flowRecord = ({ task_id: _task, ...item }: FlowRow) => item;

export const hasReply = ({ id }: TaskRow) =>
	table.list((item) => item.task_id === id && item.created_by_user_id === null).length > 0;

export function reply({ id, title, source_trace }: TaskRow): FlowRow {
	const quote = source_trace?.quote;
	return table.add({
		task_id: id,
		type: 'ai_suggestion',
		content: [
			`I would begin with “${title}” like this:`,
			...(quote ? [`> ${quote}`] : []),
			'1. Write down in one sentence what is there when it is done.\n2. Take the smallest step that somebody else can look at.\n3. Show it to them, and go on from what they say.'
		].join('\n\n'),
		created_by_user_id: null,
		created_at: new Date().toISOString()
	});
}
