/*
 * Keeps the entries of the conversation about each task in one table, and serves them through
 * routes that read a page, add an entry and change one. Code elsewhere adds entries with addEntry,
 * which checks no rights; the routes do that first through taskFor or taskToChange. Entries go out
 * through flowRecord, which drops the task's id and looks the attachments up afresh. When a task
 * is removed, the hook given to onTaskRemoved takes its entries along.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type { FlowItem, TaskDraft, TaskWorkflow } from '../../src/lib/tasks/workflow.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, limitOf, refuse } from '../request.ts';
import { Table, type Person } from '../world.ts';
import { attachmentsOf } from './attachments.ts';
import { checklistOf, itemRecord } from './checklist.ts';
import { taskRecord } from './record.ts';
import { onTaskRemoved, taskFor, taskToChange, touch, type TaskRow } from './tasks.ts';

/** One entry in the conversation about a task; without an author it is the assistant's. */
export type FlowRow = Required<Omit<FlowItem, 'created_by_user'>> & { task_id: number };

const table = new Table<FlowRow>('task_flow', { extra_data: null, parent_flow_item_id: null });

export const flowOf = ({ id }: { id: number }) => table.list((item) => item.task_id === id);

onTaskRemoved((task) => flowOf(task).forEach((item) => table.remove(item.id)));

/**
 * Entries without an author are the assistant's, so one of them is enough to count as a reply.
 */
export const hasReply = (task: { id: number }) =>
	flowOf(task).some((item) => item.created_by_user_id === null);

export function addEntry(
	task: TaskRow,
	author: Person | null,
	details: Pick<FlowItem, 'type' | 'content'> & Partial<FlowRow>
): FlowRow {
	// The order matters: details may replace the defaults, such as created_at for a sample in the
	// past, but the task and the author come last and cannot be overridden.
	return table.add({
		extra_data: null,
		parent_flow_item_id: null,
		created_at: new Date().toISOString(),
		...details,
		task_id: task.id,
		created_by_user_id: author?.id ?? null
	});
}

export function flowRecord({ task_id, ...item }: FlowRow): FlowItem {
	const { extra_data } = item;
	// Stays undefined when the entry lists no attachments, and then none are added below.
	// Otherwise a file that is gone drops out: stored ids 3 and 5 with only 5 left give just 5.
	const wanted = extra_data?.attachments?.map(({ id }) => id);
	// The files as they are now, not as somebody once described them
	const attachments =
		wanted && attachmentsOf({ id: task_id }).filter(({ id }) => wanted.includes(id));
	return {
		...item,
		extra_data: extra_data && { ...extra_data, ...(attachments && { attachments }) },
		created_by_user: { profile_image: null, avatar_url: null }
	};
}

export const flow = new Hono<Signed>();

/** The newest entries, oldest first; an offset skips as many of the newest. */
flow.get('/api/v1/tasks/:id/workflow', signedIn, (c) => {
	const task = taskFor(c.get('person'), c.req.param('id'));
	// Entries of the same moment fall back to their ids, so pages do not change their order
	// between requests.
	const entries = flowOf(task).sort(
		(a, b) => Date.parse(a.created_at) - Date.parse(b.created_at) || a.id - b.id
	);
	// Counts from the newest end. With 120 entries, an offset of 50 and a limit of 50, end is 70
	// and entries 20 to 69 go out. A missing or unreadable offset counts as 0, and one beyond the
	// length gives an empty page.
	const end = Math.max(0, entries.length - (Math.floor(Number(c.req.query('offset'))) || 0));
	return c.json({
		task: taskRecord(task),
		checklist_items: checklistOf(task).map(itemRecord),
		flow_items: entries.slice(Math.max(0, end - limitOf(c, 50)), end).map(flowRecord)
	} satisfies TaskWorkflow);
});

/**
 * Checks only that the entry belongs to this task, so the caller has to settle the person's rights
 * to the task before.
 */
export function entryOf(task: TaskRow, id: unknown): FlowRow {
	const item = table.get(Number(id));
	return item?.task_id === task.id ? item : refuse(404, 'No such entry');
}

/** An entry with the task that it belongs to, which its reader may change. */
export function entryToChange(person: Person, id: unknown) {
	// The entry comes first because only it tells which task the rights have to be checked for.
	const entry = table.get(Number(id)) ?? refuse(404, 'No such entry');
	return { entry, task: taskToChange(person, entry.task_id) };
}

/**
 * For a change, leaving this out keeps what is stored, while null clears it.
 */
const extra_data = v.nullish(v.record(v.string(), v.unknown()));

const newEntry = v.object({
	type: v.picklist(['note', 'thought', 'decision', 'ai_suggestion', 'artifact', 'external_status']),
	content: v.string(),
	extra_data,
	parent_flow_item_id: v.nullish(v.number())
});

flow.post('/api/v1/tasks/:id/flow', signedIn, async (c) => {
	const person = c.get('person');
	const task = taskToChange(person, c.req.param('id'));
	const input = await bodyOf(c, newEntry);
	// An answer has to stay within its task. This and the body are checked before touch, so a
	// refused request leaves the task as it was.
	if (input.parent_flow_item_id != null) entryOf(task, input.parent_flow_item_id);
	touch(task);
	const entry = addEntry(task, person, {
		type: input.type,
		content: input.content,
		extra_data: input.extra_data ?? null,
		parent_flow_item_id: input.parent_flow_item_id ?? null
	});
	return c.json(flowRecord(entry), 201);
});

flow.patch('/api/v1/tasks/:id/flow/:entry', signedIn, async (c) => {
	const person = c.get('person');
	const entry = entryOf(taskToChange(person, c.req.param('id')), c.req.param('entry'));
	const changes = await bodyOf(c, v.object({ content: v.optional(v.string()), extra_data }));
	const draft = changes.extra_data?.draft as TaskDraft | undefined;
	// What a draft says stands there twice, and the sender may know only one of them
	const content = draft?.body ?? changes.content ?? entry.content;
	const author = entry.created_by_user_id;
	// The assistant's entries may be reworded by whoever may change the task, a person's only by
	// that person. Sending the stored text again is no change and passes.
	if (content !== entry.content && author !== null && author !== person.id)
		refuse(403, 'Only its author can change what an entry says');
	entry.content = content;
	// Replaces the stored data as a whole; nothing is merged.
	if (changes.extra_data !== undefined) entry.extra_data = changes.extra_data;
	return c.json(flowRecord(entry));
});
