import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { BranchMessage } from '#lib/assistant/branch-talk.ts';
import type { Atom, AtomBranch, BranchStatus } from '#lib/capture/atoms/atom.ts';
import { provisionalBranch } from '#lib/capture/atoms/branches.ts';
import { BranchTalk } from './branch-talk.svelte.ts';
import { OpenAtom } from './open-atom.svelte.ts';
import * as atomRequests from './requests.ts';

const direction = (id: string) => ({ id, type: 'research', label: `Look into ${id}` });
const branch = (id: string, status: BranchStatus): AtomBranch => ({
	...provisionalBranch(id, direction(id)),
	id,
	status
});

let atom: Partial<Atom>;
let branches: AtomBranch[];
let messages: BranchMessage[];
let backend: Record<keyof typeof atomRequests, ReturnType<typeof vi.fn>>;
let opened: OpenAtom;

beforeEach(() => {
	vi.useFakeTimers();
	vi.spyOn(console, 'error').mockImplementation(() => {});
	atom = { id: '1' };
	branches = [];
	messages = [];
	backend = {
		...Object.fromEntries(Object.keys(atomRequests).map((name) => [name, vi.fn()])),
		getAtom: vi.fn(async () => atom),
		getTimeline: vi.fn(async () => []),
		listBranches: vi.fn(async () => branches),
		listBranchMessages: vi.fn(async () => messages),
		findDirections: vi.fn(async () => ({ directions: [direction('a'), direction('b')] }))
	} as typeof backend;
	opened = new OpenAtom('1', backend as unknown as typeof atomRequests);
});
afterEach(() => {
	opened.leave();
	vi.useRealTimers();
});

const offered = ['a', 'b'].map((id) => ({ ...direction(id), rationale: undefined }));

test.each([
	['brings directions', { suggested_actions: offered }, [], ['a', 'b'], 0],
	['has a branch for one', { suggested_actions: offered }, ['a'], ['b'], 0],
	['brings nothing', {}, [], ['a', 'b'], 1],
	['brings nothing but branches', {}, ['c'], [], 0],
	['brings plain steps', { suggested_actions: [{ kind: 'task' }] }, [], ['a', 'b'], 1]
])('the directions of an atom that %s', async (_, details, begun, expected, searches) => {
	atom = details as unknown as Atom;
	branches = begun.map((id) => branch(id, 'completed'));
	await opened.load();
	expect(opened.directions.map(({ id }) => id)).toEqual(expected);
	expect(backend.findDirections).toHaveBeenCalledTimes(searches);
});

test('without its branches an atom asks for no directions', async () => {
	backend.listBranches.mockRejectedValue(new Error('HTTP 500'));
	await opened.load();
	expect(backend.findDirections).not.toHaveBeenCalled();
});

test('allowed directions are followed until they are done', async () => {
	await opened.load();
	opened.toggle('b');
	opened.toggle('a');
	const answer = Promise.withResolvers<{ branches: AtomBranch[] }>();
	backend.allowDirections.mockReturnValue(answer.promise);
	backend.getTimeline.mockRejectedValue(new Error('HTTP 500'));
	const allowed = opened.allowSelected();
	const shown = () => opened.branches.all.map(({ id, status }) => `${id} ${status}`);
	expect(shown()).toEqual(['temp-b pending', 'temp-a pending']);

	branches = [branch('b', 'pending'), branch('a', 'pending')];
	answer.resolve({ branches });
	expect(await allowed).toEqual(branches[0]);
	expect(opened.error).toBe('');
	expect(opened.directions).toEqual([]);
	opened.branches.navigate('b');
	branches = [branch('a', 'in_progress'), branch('b', 'completed')];
	await vi.advanceTimersByTimeAsync(2000);
	expect(shown()).toEqual(['a in_progress', 'b completed']);
	expect(opened.branches.open?.id).toBe('b');
	expect(backend.listBranchMessages).toHaveBeenCalledTimes(2);

	branches = [branch('a', 'awaiting_input'), branch('b', 'completed')];
	await vi.advanceTimersByTimeAsync(2000);
	const { length } = backend.listBranches.mock.calls;
	await vi.advanceTimersByTimeAsync(10_000);
	expect(backend.listBranches).toHaveBeenCalledTimes(length);
});

test.each([
	['refused', [], 'HTTP 500', ['a']],
	['done, though the answer got lost', [branch('a', 'pending')], '', []]
])('an “Allow” that was %s', async (_, begun, error, left) => {
	atom = { suggested_actions: [offered[0]] as unknown as Atom['suggested_actions'] };
	await opened.load();
	opened.toggle('a');
	backend.allowDirections.mockRejectedValue(new Error('HTTP 500'));
	branches = begun;
	await opened.allowSelected();
	expect(opened.error).toBe(error);
	expect(opened.directions.map(({ id }) => id)).toEqual(left);
	expect(opened.branches.all).toEqual(begun);
});

test('a message in a branch stands there once, however often it is tried', async () => {
	const { signal } = new AbortController();
	branches = [branch('a', 'awaiting_input')];
	await opened.load();
	opened.branches.navigate('a');
	await vi.advanceTimersByTimeAsync(0);
	const talk = opened.branches.talk!;
	const shown = () => talk.messages.map(({ content }) => content);
	backend.sendBranchMessage.mockRejectedValueOnce(new Error('HTTP 500'));
	expect(await talk.send('Yes', signal)).toBe(false);
	expect(talk.failed?.error).toBe('HTTP 500');
	backend.sendBranchMessage.mockRejectedValueOnce(new Error('No answer'));
	expect(await talk.retry(signal)).toBe(false);
	expect(shown()).toEqual(['Yes']);

	opened.branches.navigate();
	opened.branches.navigate('a');
	expect(opened.branches.talk).toBe(talk);
	const reloaded = new BranchTalk('a', backend as unknown as typeof atomRequests);
	expect(reloaded.failed?.message.content).toBe('Yes');
	backend.listBranchMessages.mockRejectedValueOnce(new Error('No answer'));
	expect(await talk.retry(signal)).toBe(false);

	messages = [
		{ role: 'user', content: 'Yes' },
		{ role: 'assistant', content: 'Thanks' }
	];
	expect(await talk.retry(signal)).toBe(true);
	expect(shown()).toEqual(['Yes', 'Thanks']);
	expect(talk.failed).toBeUndefined();
	expect(backend.sendBranchMessage).toHaveBeenCalledTimes(2);

	backend.sendBranchMessage.mockResolvedValue({ message: { role: 'assistant', content: 'Fine' } });
	await talk.send('Yes', signal);
	expect(shown()).toEqual(['Yes', 'Thanks', 'Yes', 'Fine']);
});
