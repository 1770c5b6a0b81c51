import { Hono } from 'hono';
import * as v from 'valibot';
import type { TaskDraft } from '../../src/lib/tasks/workflow.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, refuse } from '../request.ts';
import { fullName, people, type Person } from '../world.ts';
import { addEntry, entryOf, entryToChange, flowRecord, type FlowRow } from './flow.ts';
import { taskToChange, touch, type TaskRow } from './tasks.ts';

function written(task: TaskRow): TaskDraft {
	const { title, description, source_trace, user_id } = task;
	const known = source_trace?.quote || description?.split('\n')[0];
	const owner = people.get(user_id);
	return {
		type: 'email',
		subject: title,
		body: [
			'Hello,',
			`this is about “${title}”.${known ? ` ${known}` : ''}`,
			'Could you tell me by the end of the week whether that works for you?',
			`Best wishes\n${owner ? fullName(owner) : ''}`
		].join('\n\n'),
		reasoning: {
			summary: 'Short, with one question and a date to answer it by.',
			signals_used: [
				'the title',
				...(source_trace?.quote ? ['what was said'] : []),
				...(description ? ['your notes'] : [])
			]
		}
	};
}

function change(entry: FlowRow, draft: TaskDraft) {
	entry.extra_data = { ...entry.extra_data, draft: { ...draft, draft_id: entry.id } };
	entry.content = draft.body ?? '';
}

export function draftEntry(task: TaskRow, draft = written(task)): FlowRow {
	const entry = addEntry(task, null, { type: 'artifact', content: '' });
	change(entry, draft);
	return entry;
}

export const drafts = new Hono<Signed>();

drafts.post('/api/v1/tasks/:id/draft/regenerate', signedIn, async (c) => {
	const task = taskToChange(c.get('person'), c.req.param('id'));
	const { flow_item_id } = await bodyOf(c, v.object({ flow_item_id: v.nullish(v.number()) }));
	if (flow_item_id == null) return c.json(flowRecord(draftEntry(task)), 201);
	const entry = entryOf(task, flow_item_id);
	change(entry, written(task));
	return c.json(flowRecord(entry));
});

/** A draft is known by the number of its entry. */
function draftFor(person: Person, id: string) {
	const { entry, task } = entryToChange(person, id);
	const draft = entry.extra_data?.draft ?? refuse(404, 'No such draft');
	touch(task);
	return { entry, draft };
}

const edit = v.object({ edited_content: v.string(), edit_type: v.optional(v.string()) });

drafts.post('/api/v1/drafts/:id/edit', signedIn, async (c) => {
	const { entry, draft } = draftFor(c.get('person'), c.req.param('id'));
	const { edited_content: body } = await bodyOf(c, edit);
	change(entry, { ...draft, body, status: 'edited' });
	return c.json(entry.extra_data!.draft);
});

drafts.post('/api/v1/drafts/:id/accept', signedIn, (c) => {
	const { entry, draft } = draftFor(c.get('person'), c.req.param('id'));
	change(entry, { ...draft, status: 'accepted' });
	return c.json(entry.extra_data!.draft);
});
