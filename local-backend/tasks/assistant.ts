import { setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import * as v from 'valibot';
import type { PendingAction } from '../../src/lib/tasks/workflow.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { dayIn } from '../capture/thoughts.ts';
import { bodyOf, filled } from '../request.ts';
import { planEntry } from './artifacts.ts';
import { draftEntry } from './drafts.ts';
import { addEntry, flowRecord, type FlowRow } from './flow.ts';
import { taskToChange, type TaskRow } from './tasks.ts';

export const THINKING_MS = 1000;

type Suggestion = { content: string; actions?: PendingAction[] };

const subtask = (label: string, confidence = 0.9): PendingAction => ({
	action_type: 'create_subtask',
	parameters: { label },
	confidence
});

function suggestionFor({ title, source_trace }: TaskRow, message: string): Suggestion {
	const when = dayIn(message);
	if (when)
		return {
			content: `Then keep an hour free for “${title}”, early, before the day fills up.`,
			actions: [{ action_type: 'schedule', parameters: { when }, confidence: 0.84 }]
		};
	if (/\b(stuck|blocked|waiting|nobody answers)\b/i.test(message))
		return {
			content: 'Ask one person one question, and say by when you need the answer.',
			actions: [
				subtask('Ask who can decide this'),
				{ action_type: 'send_email', parameters: {}, confidence: 0.62 }
			]
		};
	if (/\b(research|find out|look into|compare)\b/i.test(message))
		return {
			content: 'Three sources are enough to begin with. Note what they agree on.',
			actions: [{ action_type: 'research', parameters: { topic: title }, confidence: 0.78 }]
		};
	return {
		content: [
			`I would begin with “${title}” like this:`,
			...(source_trace?.quote ? [`> ${source_trace.quote}`] : []),
			'1. Write down in one sentence what is there when it is done.\n2. Take the smallest step that somebody else can look at.\n3. Show it to them, and go on from what they say.'
		].join('\n\n'),
		actions: [subtask('Write down what is there when it is done')]
	};
}

/** Lists the actions at the end of the text too, for those who read it without buttons. */
function withActions({ content, actions = [] }: Suggestion): string {
	const lines = actions.map(
		({ action_type, parameters = {} }) =>
			`- ${[action_type.replaceAll('_', ' '), ...Object.values(parameters)].join(': ')}`
	);
	return lines.length ? `${content}\n\n---\nProposed actions\n${lines.join('\n')}` : content;
}

export function reply(task: TaskRow, message = ''): FlowRow {
	if (/\b(plan|break (it|this|that) down|steps)\b/i.test(message)) return planEntry(task);
	if (/\b(draft|e-?mail|write (to|a|an|the))\b/i.test(message)) return draftEntry(task);
	const suggestion = suggestionFor(task, message);
	return addEntry(task, null, {
		type: 'ai_suggestion',
		content: withActions(suggestion),
		extra_data: { pending_actions: suggestion.actions }
	});
}

export const assistant = new Hono<Signed>();

assistant.post('/api/v1/tasks/:id/assistant-reply', signedIn, async (c) => {
	const person = c.get('person');
	const named = () => taskToChange(person, c.req.param('id'));
	named();
	const { message } = await bodyOf(c, v.object({ message: filled('Say what you want to know') }));
	await wait(THINKING_MS);
	// It may be gone by now
	return c.json(flowRecord(reply(named(), message)), 201);
});
