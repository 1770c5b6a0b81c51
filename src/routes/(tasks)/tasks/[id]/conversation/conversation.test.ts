import { expect, test } from 'vitest';
import type { FlowItem, FlowItemType, PendingAction } from '#lib/tasks/workflow.ts';
import { actionLabel } from './assistant-words.ts';
import { authorOf } from './author.ts';
import { filterLabel } from './entry-types.ts';
import { threadFlowItems, withoutActions } from './threads.ts';

test.each<[FlowItemType[], string]>([
	[[], 'No types'],
	[['decision', 'note'], 'Note, Decision'],
	[['note', 'thought', 'decision', 'artifact'], 'Note +3'],
	[['note', 'thought', 'decision', 'artifact', 'ai_suggestion', 'external_status'], 'All types']
])('the types %j read "%s"', (selected, label) => {
	expect(filterLabel(selected)).toBe(label);
});

test.each([
	['Begin.\n\n---\nProposed actions\n- one', 'Begin.'],
	['Begin.\n---\nSUGGESTED ACTIONS: one', 'Begin.'],
	['Begin.\n---\nThen go on.', 'Begin.\n---\nThen go on.'],
	[null, '']
])('%j is shown as %j', (content, shown) => {
	expect(withoutActions(content)).toBe(shown);
});

test.each<[PendingAction, string]>([
	[{ action_type: 'schedule' }, 'Schedule: Pick a time'],
	[{ action_type: 'send_email', parameters: { recipient: 'Ann' } }, 'Email: Ann'],
	[{ action_type: 'ask_someone' }, 'Ask Someone']
])('%j is offered as "%s"', (action, label) => {
	expect(actionLabel(action)).toBe(label);
});

const entry = (id: number, parent_flow_item_id: number | null = null) =>
	({ id, parent_flow_item_id }) as FlowItem;

test('replies stand under their entry, unless it is on another page', () => {
	const threads = threadFlowItems([entry(1), entry(2, 1), entry(3, 2), entry(4, 99)]);
	expect(threads.map(({ entry, replies }) => [entry.id, replies.map(({ id }) => id)])).toEqual([
		[1, [2]],
		[4, []]
	]);
});

test.each([
	[null, '7', 'AI Assistant', undefined],
	[7, '7', 'You', 'me.png'],
	[7, null, 'You', 'me.png'],
	[8, '7', 'Lena', null],
	[9, '7', 'Teammate', null]
])('what %s wrote reads to %s as by %s', (created_by_user_id, id, name, picture) => {
	const item = { created_by_user_id } as FlowItem;
	const author = authorOf(item, { id, picture: 'me.png' }, [{ id: 8, name: 'Lena' }]);
	expect([author.name, author.picture]).toEqual([name, picture]);
});
