import { Hono } from 'hono';
import * as v from 'valibot';
import type { TaskAttachment } from '../../src/lib/tasks/workflow.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { answerFile } from '../answer-file.ts';
import { formOf, sentFile, type SentFile } from '../form.ts';
import { refuse } from '../request.ts';
import { Table } from '../world.ts';
import { onTaskRemoved, taskFor, taskToChange, touch, type TaskRow } from './tasks.ts';

type AttachmentRow = { id: number; task_id: number; file: SentFile };

const table = new Table<AttachmentRow>('task_attachments');

const rowsOf = ({ id }: { id: number }) => table.list((row) => row.task_id === id);

onTaskRemoved((task) => rowsOf(task).forEach((row) => table.remove(row.id)));

export const attach = (task: TaskRow, file: SentFile) => table.add({ task_id: task.id, file });

export const attachmentRecord = ({ id, task_id, file }: AttachmentRow): TaskAttachment => ({
	id,
	url: `/api/v1/tasks/${task_id}/attachments/${id}/file`,
	original_filename: file.name,
	caption: null,
	content_type: file.type,
	// A drawing that can hold a script is a file to download, not a picture to open
	kind: /^image\/(?!svg)/.test(file.type) ? 'image' : 'file',
	size_bytes: file.size
});

export const attachmentsOf = (task: { id: number }) => rowsOf(task).map(attachmentRecord);

function rowOf(task: TaskRow, id: string): AttachmentRow {
	const row = table.get(id);
	return row?.task_id === task.id ? row : refuse(404, 'No such attachment');
}

export const attachments = new Hono<Signed>();
const address = '/api/v1/tasks/:id/attachments';

attachments.get(address, signedIn, (c) =>
	c.json({ attachments: attachmentsOf(taskFor(c.get('person'), c.req.param('id'))) })
);

attachments.post(address, signedIn, async (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const { file } = await formOf(c, v.object({ file: sentFile('The file is missing or empty') }));
	touch(task);
	return c.json(attachmentRecord(attach(task, file)), 201);
});

attachments.get(`${address}/:attachment/file`, signedIn, (c) =>
	answerFile(c, rowOf(taskFor(c.get('person'), c.req.param('id')), c.req.param('attachment')).file)
);

attachments.delete(`${address}/:attachment`, signedIn, (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	table.remove(rowOf(task, c.req.param('attachment')).id);
	touch(task);
	return c.body(null, 204);
});
