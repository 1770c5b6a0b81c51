import { Hono } from 'hono';
import * as v from 'valibot';
import type { ChecklistItem } from '../../src/lib/tasks/workflow.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import { Table } from '../world.ts';
import { onTaskRemoved, taskToChange, touch, type TaskRow } from './tasks.ts';

type ItemRow = Required<ChecklistItem> & { task_id: number };

const table = new Table<ItemRow>('task_checklist');

export const checklistOf = ({ id }: { id: number }) => table.list((item) => item.task_id === id);

onTaskRemoved((task) => checklistOf(task).forEach((item) => table.remove(item.id)));

export const itemRecord = ({ task_id: _task, ...item }: ItemRow): ChecklistItem => item;

export function addItem(
	task: TaskRow,
	{
		label,
		status = 'open',
		parent_id = null,
		...details
	}: Partial<ChecklistItem> & { label: string }
): ItemRow {
	const siblings = checklistOf(task).filter((item) => item.parent_id === parent_id);
	const sort_order = details.sort_order ?? siblings.length + 1;
	return table.add({ task_id: task.id, label, status, parent_id, sort_order });
}

function itemOf(task: TaskRow, id: unknown): ItemRow {
	const item = table.get(Number(id));
	return item?.task_id === task.id ? item : refuse(404, 'No such subtask');
}

export const checklist = new Hono<Signed>();
const address = '/api/v1/tasks/:id/checklist';

const label = filled('A subtask needs a name');
const status = v.optional(
	v.picklist(['open', 'in_progress', 'blocked', 'waiting', 'done', 'abandoned'])
);

checklist.get(address, signedIn, (c) =>
	c.json(checklistOf(taskToChange(c.get('person'), c.req.param('id'))).map(itemRecord))
);

const newItem = v.object({
	label,
	status,
	parent_id: v.optional(v.nullable(v.number()), null),
	sort_order: v.optional(v.number())
});

checklist.post(address, signedIn, async (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const input = await bodyOf(c, newItem);
	if (input.parent_id !== null) itemOf(task, input.parent_id);
	touch(task);
	return c.json(itemRecord(addItem(task, input)), 201);
});

checklist.patch(`${address}/:item`, signedIn, async (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const item = itemOf(task, c.req.param('item'));
	const changes = await bodyOf(c, v.object({ label: v.optional(label), status }));
	item.label = changes.label ?? item.label;
	item.status = changes.status ?? item.status;
	touch(task);
	return c.json(itemRecord(item));
});

checklist.delete(`${address}/:item`, signedIn, (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const { id } = itemOf(task, c.req.param('item'));
	for (const item of checklistOf(task)) if (item.parent_id === id) item.parent_id = null;
	table.remove(id);
	touch(task);
	return c.json({ id });
});
