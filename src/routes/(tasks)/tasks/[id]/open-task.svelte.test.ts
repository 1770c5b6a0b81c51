import { expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import type { Task } from '#lib/tasks/task.ts';
import type { FlowItem, TaskWorkflow } from '#lib/tasks/workflow.ts';
import { deferred } from '#lib/testing.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { Conversation, noReply } from './conversation/conversation.svelte.ts';
import { TaskDetails } from './details/task-details.svelte.ts';
import { OpenTask } from './open-task.svelte.ts';
import { TaskEnding } from './status/task-ending.svelte.ts';

const entries = (from: number, to: number) =>
	Array.from({ length: to - from + 1 }, (_, i) => ({
		id: from + i,
		created_at: new Date((from + i) * 1000).toISOString()
	})) as FlowItem[];

const workflow = (flow_items: FlowItem[] = [], task: Partial<Task> = {}) =>
	({
		task: { id: 7, title: 'Call Ann', ...task },
		checklist_items: [],
		flow_items
	}) as unknown as TaskWorkflow;

const idsOf = (open: OpenTask) => open.entries.map(({ id }) => id);

test('older pages go in front, each entry once, until one is short', async () => {
	const fetch = vi.fn();
	const open = new OpenTask(workflow(entries(90, 100)), fetch);
	fetch.mockResolvedValueOnce(workflow(entries(51, 100)));
	await open.loadFlowPage(true);
	open.addEntries(...entries(101, 101));
	// The new entry has moved the pages by one
	fetch.mockResolvedValueOnce(workflow(entries(30, 51)));
	await open.loadFlowPage();
	expect(fetch.mock.calls).toEqual([
		[7, 0],
		[7, 50]
	]);
	expect(idsOf(open)).toEqual(entries(30, 101).map(({ id }) => id));
	expect(open.hasMore).toBe(false);
});

test('what was written during a refresh isn’t lost to its older answer', async () => {
	const slow = deferred<TaskWorkflow>();
	const fetch = vi.fn().mockReturnValueOnce(slow.promise);
	const open = new OpenTask(workflow(), fetch);
	const refreshing = open.refreshWorkflow();
	open.addEntries(...entries(1, 1));
	fetch.mockResolvedValueOnce(workflow(entries(1, 1)));
	slow.resolve(workflow());
	await refreshing;
	expect(idsOf(open)).toEqual([1]);
	expect(open.busy).toBe(false);
});

test.each([
	[new ApiError('Not found', 404), true, ''],
	[new ApiError('Oh', 500), false, 'Failed to refresh workflow']
])('a refresh that fails with %s', async (failure, gone, error) => {
	const open = new OpenTask(workflow(entries(1, 2)), () => Promise.reject(failure));
	await open.refreshWorkflow();
	expect([open.gone, open.error, idsOf(open)]).toEqual([gone, error, [1, 2]]);
});

test('a change takes back nothing that was changed meanwhile, here or elsewhere', async () => {
	const open = new OpenTask(workflow([], { priority: 'low', title: 'Call Ann', completed: false }));
	let stored = { ...open.task, title: 'Call Ann Lee', completed: true };
	const updateTask = async (_id: number, changes: Partial<Task>) =>
		(stored = { ...stored, ...changes });
	const details = new TaskDetails(open, { updateTask } as never);
	const before = { title: 'Call Ann', notes: '' };
	await Promise.all([details.prioritise('high'), details.setDueDate('2026-03-14')]);
	await details.describe({ ...before, notes: 'Today' }, before);
	expect(open.task).toMatchObject({
		...{ title: 'Call Ann Lee', completed: true },
		...{ priority: 'high', due_date: '2026-03-14', description: 'Today' }
	});
});

test('what is typed while the notes are being saved stays in the editor', async () => {
	const first = deferred<void>();
	const updateTask = async (_id: number, task: Partial<Task>) => {
		await first.promise;
		return { ...open.task, ...task };
	};
	const open = new OpenTask(workflow());
	const details = new TaskDetails(open, { updateTask } as never);
	let editor!: UnsentForm<{ title: string; notes: string }>;
	const leave = $effect.root(
		() => void (editor = new UnsentForm('notes', { title: '', notes: '' }))
	);
	const save = () => editor.send((fields) => details.describe(fields, editor.before));
	editor.edit({ title: 'Call Ann', notes: '' });
	editor.fields.notes = 'She is away';
	const saving = save();
	editor.fields.notes = 'She is away until Monday';
	first.resolve();
	await saving;
	expect(open.task.description).toBe('She is away');
	expect([editor.open, editor.fields.notes]).toEqual([true, 'She is away until Monday']);
	await save();
	expect(editor.open).toBe(false);
	leave();
});

const refusal = (status: number) => new ApiError('Oh', status);

test.each([
	['a subtask that is gone counts as closed', 404, '/flow', ''],
	['one that can’t be closed keeps the task open', 500, '', 'Failed to update subtasks']
])('%s', async (_, status, followed, error) => {
	const open = new OpenTask({
		...workflow(),
		checklist_items: [{ id: 1, label: 'Find her number', parent_id: null }]
	});
	let left = '';
	const ending = new TaskEnding(open, (address) => (left = address), {
		updateSubtask: () => Promise.reject(refusal(status)),
		completeTask: async () => ({ ...open.task, completed: true })
	} as never);
	ending.ask('complete');
	const said = await ending.complete().then(
		() => '',
		({ message }) => message
	);
	expect([left, said, open.busy]).toEqual([followed, error, false]);
});

test('a reply that was stored is not said twice when the assistant failed', async () => {
	const open = new OpenTask(workflow());
	const createEntry = vi.fn(async (_id: number, entry: object) => ({ id: 5, ...entry }));
	const requestReply = vi.fn().mockRejectedValueOnce(refusal(500)).mockResolvedValue({ id: 6 });
	const suggestion = { id: 4, type: 'ai_suggestion', content: 'Call her' } as FlowItem;
	let conversation!: Conversation;
	let form!: UnsentForm<typeof noReply>;
	const leave = $effect.root(() => {
		conversation = new Conversation(open, { createEntry, requestReply } as never);
		form = new UnsentForm('reply', noReply);
	});
	form.fields.text = 'When?';
	await conversation.replyToEntry(suggestion, form);
	expect([open.error, form.fields.text]).toEqual(['Failed to reply to this suggestion', 'When?']);
	await conversation.replyToEntry(suggestion, form);
	expect(createEntry).toHaveBeenCalledOnce();
	expect([idsOf(open), form.fields]).toEqual([[5, 6], noReply]);
	leave();
});

test('an answer of the assistant that got lost is found in the conversation', async () => {
	const open = new OpenTask(workflow());
	const answer = { id: 7, type: 'ai_suggestion', content: 'Call her' } as FlowItem;
	const requestReply = vi.fn().mockRejectedValue(new ConnectionError());
	const fetchWorkflow = async () => ({ ...workflow(), flow_items: [answer] });
	let conversation!: Conversation;
	const leave = $effect.root(() => {
		conversation = new Conversation(open, { requestReply, fetchWorkflow } as never);
	});
	conversation.question.fields.text = 'What now?';
	await conversation.askAssistant();
	await conversation.askAssistant();
	expect([idsOf(open), requestReply.mock.calls.length]).toEqual([[7], 1]);
	expect(conversation.question.fields.text).toBe('');
	leave();
});
