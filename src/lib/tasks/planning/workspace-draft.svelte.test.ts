import { flushSync } from 'svelte';
import { beforeEach, expect, test, vi } from 'vitest';
import { deferred } from '../../testing.ts';
import { WorkspaceDraft } from './workspace-draft.svelte.ts';

beforeEach(() => sessionStorage.clear());

function open() {
	let draft!: WorkspaceDraft;
	const leave = $effect.root(() => void (draft = new WorkspaceDraft()));
	flushSync();
	return { draft, leave };
}

test.each([
	['sent', true, '', '', 'thought'],
	['refused', false, '', ' Hi ', 'decision'],
	['refused while something new was typed', false, 'Oh', ' Hi \nOh', 'decision']
])('a text that was %s', async (_name, succeeds, typedMeanwhile, left, kind) => {
	const answer = deferred<boolean>();
	const onAddEntry = vi.fn(() => answer.promise);
	const actions = { onAddEntry, onAskAssistant: vi.fn() };
	const { draft, leave } = open();
	draft.fields.text = ' Hi ';
	draft.choose({ kind: 'decision' });

	const sending = draft.send(actions);
	expect(draft.fields).toMatchObject({ text: '', kind: 'decision' });
	draft.choose({ kind: 'thought' });
	draft.fields.text = typedMeanwhile;
	void draft.send(actions);
	answer.resolve(succeeds);
	await sending;
	expect(onAddEntry.mock.calls).toEqual([['decision', 'Hi']]);
	expect([draft.fields.text, draft.fields.kind, draft.sending]).toEqual([left, kind, false]);
	leave();
});

test('a reload brings back the text, and for whom it is', () => {
	const before = open();
	before.draft.choose({ target: 'assistant' });
	before.draft.fields.text = 'What is missing?';
	flushSync();
	before.leave();
	const { draft, leave } = open();
	expect(draft.fields).toMatchObject({ text: 'What is missing?', target: 'assistant' });
	leave();
});
