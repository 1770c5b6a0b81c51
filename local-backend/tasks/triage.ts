import { setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import * as v from 'valibot';
import type { TriageConversation, TriageMessage, TriageReply } from '../../src/lib/tasks/triage.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { logAiCall } from '../admin/ai-calls.ts';
import { atomsOf } from '../capture/atoms.ts';
import { bodyOf, filled, ownRow } from '../request.ts';
import { Table, type Person } from '../world.ts';
import { THINKING_MS } from './assistant.ts';
import { dashboardOf } from './dashboard.ts';

type ConversationRow = { id: number; user_id: number; messages: TriageMessage[] };

const table = new Table<ConversationRow>('triage_conversations');

const listed = (titles: (string | undefined)[]) => titles.map((title) => `- ${title}`).join('\n');

function answerTo(person: Person, message: string): string {
	const {
		do_next = [],
		quick_tasks = [],
		focus_tasks = [],
		backlog_tasks = []
	} = dashboardOf(person);
	const [first] = [...do_next, ...focus_tasks, ...quick_tasks];
	if (/\b(ideas?|captures?|captured)\b/i.test(message)) {
		const ideas = atomsOf(person).filter(
			({ status, atom_type }) =>
				['captured', 'clarified'].includes(status) && ['idea', 'task'].includes(atom_type)
		);
		return ideas.length
			? `These say clearly enough what to do:\n${listed(ideas.slice(0, 3).map(({ title }) => title))}`
			: 'None of your captures is waiting. Whatever comes next can become a task at once.';
	}
	if (!first) return 'You have no open tasks. Capture a thought, and we look at it together.';
	if (/\b(overwhelmed|delegate|eliminate|too much)\b/i.test(message))
		return backlog_tasks.length
			? `Let go of these for today. Nobody is waiting for them:\n${listed(backlog_tasks.slice(0, 3).map(({ title }) => title))}`
			: `Do “${first.title}” and nothing else this morning. The rest can wait until noon.`;
	if (/\b(break|split|steps)\b/i.test(message))
		return `Take “${first.title}” apart like this:\n1. Write down what is there when it is done.\n2. Do what takes a quarter of an hour.\n3. Ask for what you can't do yourself.`;
	return `Start with “${first.title}”.\n${
		do_next.length > 1
			? `Then, if there is time:\n${listed(do_next.slice(1, 3).map(({ title }) => title))}`
			: 'After that the day is yours.'
	}`;
}

export const triage = new Hono<Signed>();

const question = v.object({
	message: filled('Ask something'),
	conversation_id: v.optional(v.union([v.number(), v.string()]))
});

triage.post('/api/v1/triage', signedIn, async (c) => {
	const person = c.get('person');
	const { message, conversation_id } = await bodyOf(c, question);
	const conversation =
		conversation_id === undefined
			? table.add({ user_id: person.id, messages: [] })
			: ownRow(table, conversation_id, person, 'conversation');
	await wait(THINKING_MS);
	const response = answerTo(person, message);
	logAiCall('triage', message, response, THINKING_MS);
	const last = conversation.messages.length;
	conversation.messages = [
		...conversation.messages,
		{ id: last + 1, role: 'user', content: message, conversation_id: conversation.id },
		{ id: last + 2, role: 'assistant', content: response, conversation_id: conversation.id }
	];
	return c.json({ response, conversation_id: conversation.id } satisfies TriageReply);
});

const record = ({ id, messages }: ConversationRow): TriageConversation => ({ id, messages });

triage.get('/api/v1/triage/conversations', signedIn, (c) =>
	c.json(
		table
			.list(({ user_id }) => user_id === c.get('person').id)
			.reverse()
			.map(({ id }): TriageConversation => ({ id }))
	)
);

triage.get('/api/v1/triage/conversations/:id', signedIn, (c) =>
	c.json(record(ownRow(table, c.req.param('id'), c.get('person'), 'conversation')))
);

triage.delete('/api/v1/triage/conversations/:id', signedIn, (c) => {
	const { id } = ownRow(table, c.req.param('id'), c.get('person'), 'conversation');
	table.remove(id);
	return c.json({ id });
});
