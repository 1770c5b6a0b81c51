import { Hono, type Context } from 'hono';
import * as v from 'valibot';
import type { TaskArtifact } from '../../src/lib/tasks/workflow.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, refuse } from '../request.ts';
import { addItem, checklistOf, itemRecord } from './checklist.ts';
import { addEntry, entryOf, flowOf, flowRecord, type FlowRow } from './flow.ts';
import { taskToChange, touch, type TaskRow } from './tasks.ts';

/** Each new version asks for less. */
const plans = [
	[
		'Collect what is known already',
		'Ask the people who will use it',
		'Make a first version',
		'Show it, and change what they stumble over',
		'Hand it over'
	],
	['Make a first version within an hour', 'Show it to one person', 'Finish what they miss'],
	['Decide what can be left out', 'Do the rest today']
];

function planFor({ title, description, source_trace }: TaskRow, version: number): TaskArtifact {
	const steps = plans[(version - 1) % plans.length]!;
	const known = source_trace?.quote || description;
	return {
		artifact_id: 0,
		artifact_type: 'action_plan',
		status: 'proposed',
		version,
		confidence: 0.82,
		context_quality: known ? 0.7 : 0.35,
		content: `## ${title}\n\n${steps.map((step, i) => `${i + 1}. ${step}`).join('\n')}`,
		reasoning: {
			thought_process: 'Small steps, each with something to show.',
			signals_applied: known ? ['title', 'context'] : ['title']
		}
	};
}

function change(entry: FlowRow, changes: Partial<TaskArtifact>) {
	entry.extra_data = { ...entry.extra_data, ...changes, artifact_id: entry.id };
	entry.content = changes.content ?? entry.content;
}

export function planEntry(task: TaskRow): FlowRow {
	const entry = addEntry(task, null, { type: 'artifact', content: '' });
	change(entry, planFor(task, 1));
	return entry;
}

export const artifacts = new Hono<Signed>();
const address = '/api/v1/tasks/:id/artifacts';

const isArtifact = ({ extra_data }: FlowRow) => extra_data?.artifact_id !== undefined;

/** The artifact of the path, known by the number of its entry. */
function named(c: Context<Signed>) {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const entry = entryOf(task, c.req.param('artifact'));
	if (!isArtifact(entry)) refuse(404, 'No such artifact');
	touch(task);
	return { task, entry };
}

artifacts.post(`${address}/regenerate`, signedIn, (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const entry = flowOf(task).findLast(isArtifact);
	if (!entry) return c.json(flowRecord(planEntry(task)), 201);
	change(entry, planFor(task, (entry.extra_data?.version ?? 0) + 1));
	return c.json(flowRecord(entry));
});

artifacts.put(`${address}/:artifact`, signedIn, async (c) => {
	const { entry } = named(c);
	const { content } = await bodyOf(c, v.object({ content: v.string() }));
	change(entry, { content, status: 'edited' });
	return c.json(flowRecord(entry));
});

artifacts.post(`${address}/:artifact/:verdict{accept|reject}`, signedIn, (c) => {
	const { entry } = named(c);
	change(entry, { status: c.req.param('verdict') === 'accept' ? 'accepted' : 'rejected' });
	return c.json(flowRecord(entry));
});

const listed = /^\s*(?:[-*+]|\d+[.)])\s+(?:\[[ x]\]\s*)?(.+)$/gim;

/** Steps that are there already aren't added twice. */
artifacts.post(`${address}/:artifact/convert-to-subtasks`, signedIn, (c) => {
	const { task, entry } = named(c);
	const known = new Set(checklistOf(task).map(({ label }) => label));
	const steps = Array.from((entry.extra_data!.content ?? '').matchAll(listed), ([, step]) =>
		step!.trim()
	);
	const added = steps.filter((label) => !known.has(label)).map((label) => addItem(task, { label }));
	return c.json({ checklist_items: added.map(itemRecord) });
});
