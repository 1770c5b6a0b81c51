import { expect, test, vi } from 'vitest';
import { deferred } from '../../testing.ts';
import { WorkspaceDraft } from './workspace-draft.svelte.ts';

test.each([
	['sent', true, '', ''],
	['refused', false, '', ' Hi '],
	['refused while something new was typed', false, 'Oh', 'Oh']
])('a text that was %s', async (_name, succeeds, typedMeanwhile, left) => {
	const answer = deferred<boolean>();
	const onAddEntry = vi.fn(() => answer.promise);
	const actions = { onAddEntry, onAskAssistant: vi.fn() };
	const draft = new WorkspaceDraft();
	Object.assign(draft, { text: ' Hi ', kind: 'decision' });

	const sending = draft.send(actions);
	draft.text = typedMeanwhile;
	void draft.send(actions);
	answer.resolve(succeeds);
	await sending;
	expect(onAddEntry.mock.calls).toEqual([['decision', 'Hi']]);
	expect([draft.text, draft.kind, draft.sending]).toEqual([left, 'decision', false]);
});
