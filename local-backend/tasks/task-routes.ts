/*
 * Serves the tasks themselves: listing, adding, changing, archiving, completing, flagging and
 * deleting. Routes for a single task fetch it through taskFor or taskToChange, which settle the
 * rights, and then change the stored row in place. Moves between projects, teams and people are
 * left to move, and completing to setCompleted. Deleting depends on who asks: the owner removes
 * the task, anybody else leaves a request that the owner resolves through a route of its own.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import { taskPriorities } from '../../src/lib/tasks/task.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { teamOf } from '../organisation/teams.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import type { Person } from '../world.ts';
import { taskRecord } from './record.ts';
import { move } from './sharing.ts';
import {
	addTask,
	isListed,
	removeTask,
	setCompleted,
	taskFor,
	tasksFor,
	taskTable,
	taskToChange,
	teamOfTask,
	touch,
	type TaskRow
} from './tasks.ts';

export const taskRoutes = new Hono<Signed>();

taskRoutes.get('/api/v1/tasks', signedIn, (c) => {
	const person = c.get('person');
	// Query values are texts. Anything but true leaves the flagged filter off, while completed
	// takes both words: false shows the open tasks, and leaving it out shows all.
	const { team_id, private_only, flagged, completed } = c.req.query();
	const team = team_id ? teamOf(person, team_id) : undefined;
	const found = tasksFor(person).filter(
		(task) =>
			(!team || teamOfTask(task) === team) &&
			(private_only !== 'true' || (task.user_id === person.id && !teamOfTask(task))) &&
			(flagged !== 'true' || task.flagged) &&
			(!completed || String(task.completed) === completed)
	);
	// Reversed in place, which is fine because filter has made a new array.
	return c.json(found.reverse().map(taskRecord));
});

const optionalText = v.nullish(v.string());
const optionalId = v.nullish(v.number());
/**
 * An empty text passes here because withoutBlanks turns it into null afterwards.
 */
const date = v.pipe(
	v.string(),
	v.check((text) => !text || !Number.isNaN(Date.parse(text)), 'The due date is no date')
);
/**
 * Shared by adding and changing. A new field is accepted by both at once, but a change stores it
 * only if the put route also handles it by name.
 */
const fields = {
	description: optionalText,
	user_notes: optionalText,
	due_date: v.nullish(date),
	completed: v.optional(v.boolean()),
	priority: v.nullish(v.picklist(['', ...taskPriorities.map(({ value }) => value)])),
	flagged: v.optional(v.boolean()),
	team_id: optionalId,
	project_id: optionalId
};
const title = filled('A task needs a title');

/** An empty text is how some say that there is none. */
const withoutBlanks = <Sent extends { due_date?: string | null; priority?: string | null }>(
	sent: Sent
) => ({
	...sent,
	...(sent.due_date === '' && { due_date: null }),
	...(sent.priority === '' && { priority: null })
});

taskRoutes.post('/api/v1/tasks', signedIn, async (c) => {
	const person = c.get('person');
	const sent = withoutBlanks(await bodyOf(c, v.object({ title, ...fields })));
	// A field without a value is dropped, so it cannot be spread over a default as undefined. Null
	// stays, as a deliberate none.
	const input = Object.fromEntries(
		Object.entries(sent).filter(([, value]) => value !== undefined)
	) as Pick<TaskRow, 'title'> & Partial<TaskRow>;
	// Project and team are checked before the task is added, so a refusal leaves no task behind.
	if (input.project_id != null) openProjectFor(person, input.project_id);
	if (input.team_id != null) teamOf(person, input.team_id);
	// No priority, or a flag sent as false, is not taken as a person's choice.
	const task = addTask(person, {
		...input,
		priority_set_by_user: input.priority != null,
		flagged_set_by_user: input.flagged === true
	});
	return c.json(taskRecord(task), 201);
});

const ids = v.object({ task_ids: v.array(v.number()) });

/** Those that went away meanwhile need nothing more. */
function eachOf(person: Person, task_ids: number[], change: (task: TaskRow) => void) {
	// An id without a task turns into an empty list, which flatMap leaves out.
	const tasks = task_ids.flatMap((id) => taskTable.get(id) ?? []);
	// Tasks that are not listed for the person are passed over, while taskToChange may refuse one
	// of the rest. All of them go through it before the first change, so a refusal leaves the
	// whole lot as it was.
	const changed = tasks
		.filter((task) => isListed(person, task))
		.map(({ id }) => taskToChange(person, id));
	// Noted before the changes, since one of them may remove the tasks.
	const changedIds = changed.map(({ id }) => id);
	changed.forEach(change);
	return { task_ids: changedIds };
}

taskRoutes.post('/api/v1/tasks/bulk/complete', signedIn, async (c) => {
	const person = c.get('person');
	const { task_ids } = await bodyOf(c, ids);
	// Sets rather than toggles, so tasks that are already completed stay so.
	return c.json(eachOf(person, task_ids, (task) => setCompleted(task, person, true)));
});

taskRoutes.post('/api/v1/tasks/bulk/delete', signedIn, async (c) => {
	const person = c.get('person');
	const { task_ids } = await bodyOf(c, ids);
	// A task of somebody else is only marked for deletion here, yet its id is in the answer as
	// well.
	return c.json(eachOf(person, task_ids, (task) => void deleteFor(person, task)));
});

taskRoutes.get('/api/v1/tasks/:id', signedIn, (c) =>
	c.json({ task: taskRecord(taskFor(c.get('person'), c.req.param('id'))) })
);

const changes = v.object({
	title: v.optional(title),
	...fields,
	priority_set_by_user: v.optional(v.boolean()),
	assigned_to_user_id: optionalId
});

/** Takes the whole record as well as a single field: only what differs is a change. */
taskRoutes.put('/api/v1/tasks/:id', signedIn, async (c) => {
	const person = c.get('person');
	const task = taskToChange(person, c.req.param('id'));
	const sent = withoutBlanks(await bodyOf(c, changes));
	// Comes before the other fields because it can refuse, and then none of them has been written.
	move(person, task, sent);
	const { title, description, user_notes, due_date, priority, flagged } = sent;
	// Has to be compared before the loop below writes the new value. A record sent back with its
	// old priority does not count as a choice, unless priority_set_by_user comes along as true;
	// false does not take the mark away.
	if (priority !== undefined && priority !== task.priority) task.priority_set_by_user = true;
	else if (sent.priority_set_by_user) task.priority_set_by_user = true;
	if (flagged !== undefined && flagged !== task.flagged) task.flagged_set_by_user = true;
	// Only these are copied as they are. Undefined means not sent and is skipped, while null is
	// written and empties the field.
	const texts = { title, description, user_notes, due_date, priority, flagged };
	for (const [field, value] of Object.entries(texts))
		if (value !== undefined) Object.assign(task, { [field]: value });
	if (sent.completed !== undefined) setCompleted(task, person, sent.completed);
	touch(task);
	return c.json(taskRecord(task));
});

const archiving = v.object({ is_archived: v.boolean(), archive_note: optionalText });

taskRoutes.patch('/api/v1/tasks/:id', signedIn, async (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const { is_archived, archive_note } = await bodyOf(c, archiving);
	task.is_archived = is_archived;
	// The note is replaced each time, so leaving it out clears an earlier one.
	task.archive_note = archive_note ?? null;
	touch(task);
	return c.json(taskRecord(task));
});

taskRoutes.patch('/api/v1/tasks/:id/toggle-completed', signedIn, (c) => {
	const person = c.get('person');
	const task = taskToChange(person, c.req.param('id'));
	setCompleted(task, person, !task.completed);
	return c.json(taskRecord(task));
});

/**
 * Used by both flag routes, which differ only in their answer. Taking a flag away is a person's
 * choice too, so the mark is set either way.
 */
function toggleFlag(task: TaskRow): TaskRow {
	task.flagged = !task.flagged;
	task.flagged_set_by_user = true;
	touch(task);
	return task;
}

taskRoutes.put('/api/v1/tasks/:id/toggle-flag', signedIn, (c) =>
	c.json(taskRecord(toggleFlag(taskToChange(c.get('person'), c.req.param('id')))))
);

taskRoutes.patch('/api/v1/tasks/:id/toggle-flagged', signedIn, (c) =>
	c.json({ flagged: toggleFlag(taskToChange(c.get('person'), c.req.param('id'))).flagged })
);

/** Answers whether the owner has to agree first. */
function deleteFor(person: Person, task: TaskRow): boolean {
	if (task.user_id === person.id) {
		removeTask(task);
		return false;
	}
	// The task stays in place until its owner answers. A second request takes the place of the
	// first.
	task.deletion_requested_by = person.id;
	task.deletion_requested_at = new Date().toISOString();
	return true;
}

taskRoutes.delete('/api/v1/tasks/:id', signedIn, (c) => {
	const person = c.get('person');
	const task = taskToChange(person, c.req.param('id'));
	// Read before deleteFor, which may remove the task.
	const { id } = task;
	return c.json({ id, deletion_requested: deleteFor(person, task) });
});

taskRoutes.post('/api/v1/tasks/:id/deletion-request/resolve', signedIn, (c) => {
	const person = c.get('person');
	// Seeing the task is enough at this point, as the next line asks for the owner anyway.
	const task = taskFor(person, c.req.param('id'));
	if (task.user_id !== person.id) refuse(403, 'Only the owner of the task can answer this');
	if (task.deletion_requested_by === null) refuse(409, 'Nobody asks for this task to be deleted');
	const { id } = task;
	// Only the exact word true deletes. Anything else, or nothing, turns the request down and
	// clears both of its fields, after which it can be made again.
	const approved = c.req.query('approve') === 'true';
	if (approved) removeTask(task);
	else task.deletion_requested_by = task.deletion_requested_at = null;
	return c.json({ id, deleted: approved });
});
