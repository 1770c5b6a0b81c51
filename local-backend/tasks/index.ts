import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { teamOf } from '../organisation/teams.ts';
import { bodyOf, filled, ownRow, refuse } from '../request.ts';
import { searchable } from '../search.ts';
import { flowRecord, reply } from './flow.ts';
import { addTask, seesTask, taskRecord, taskTable } from './tasks.ts';
import './samples.ts';

searchable((person) =>
	taskTable
		.list((task) => seesTask(person, task))
		.map((task) => ({
			id: `task_${task.id}`,
			type: 'task',
			title: task.title,
			content: [task.description, task.user_notes].filter(Boolean).join(' · '),
			metadata: { created_at: task.created_at }
		}))
);

export const tasks = new Hono<Signed>();

const optionalText = v.optional(v.nullable(v.string()), null);
const optionalId = v.optional(v.nullable(v.number()), null);

const newTask = v.object({
	title: filled('A task needs a title'),
	description: optionalText,
	user_notes: optionalText,
	due_date: optionalText,
	completed: v.optional(v.boolean(), false),
	priority: v.optional(
		v.nullable(v.picklist(['lowest', 'low', 'medium', 'high', 'highest'])),
		null
	),
	flagged: v.optional(v.boolean(), false),
	team_id: optionalId,
	project_id: optionalId
});

tasks.post('/api/v1/tasks', signedIn, async (c) => {
	const person = c.get('person');
	const input = await bodyOf(c, newTask);
	if (input.project_id !== null) openProjectFor(person, input.project_id);
	if (input.team_id !== null) teamOf(person, input.team_id);
	const task = addTask(person, {
		...input,
		priority_set_by_user: input.priority !== null,
		flagged_set_by_user: input.flagged
	});
	return c.json(taskRecord(task), 201);
});

tasks.delete('/api/v1/tasks/:id', signedIn, (c) => {
	taskTable.remove(ownRow(taskTable, c.req.param('id'), c.get('person'), 'task').id);
	return c.body(null, 204);
});

tasks.post('/api/v1/tasks/:id/assistant-reply', signedIn, async (c) => {
	const task = taskTable.get(c.req.param('id'));
	if (!task || !seesTask(c.get('person'), task)) return refuse(404, 'No such task');
	await bodyOf(c, v.object({ message: filled('Say what the assistant should do') }));
	return c.json(flowRecord(reply(task)), 201);
});
