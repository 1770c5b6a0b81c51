import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { deferred, json, tokenFor } from '#lib/testing.ts';
import type { Atom, SuggestedAction } from './atom.ts';
import * as atomRequests from './atom-requests.ts';
import { FlowStore } from './flow-store.svelte.ts';

const assign = vi.spyOn(location, 'assign').mockImplementation(() => {});

beforeEach(() => {
	assign.mockClear();
	vi.spyOn(console, 'error').mockImplementation(() => {});
	vi.spyOn(console, 'warn').mockImplementation(() => {});
	authStore.signIn({ access_token: tokenFor('ada') });
});

const atom = (id: string, more: Partial<Atom> = {}): Atom => ({
	id,
	title: id,
	content: id,
	atom_type: 'task',
	status: 'captured',
	created_at: '2026-01-01T00:00:00Z',
	updated_at: '2026-01-01T00:00:00Z',
	...more
});

/** A backend with a list of its own, whose next request can be held back or refused. */
function world(atoms: Atom[] = [], more: Partial<typeof atomRequests> = {}) {
	const backend = {
		atoms,
		commits: [] as [string, SuggestedAction][],
		pages: [] as number[],
		refuse: false
	};
	const answer = async () => {
		const { refuse } = backend;
		await Promise.resolve();
		if (refuse) throw new ApiError('HTTP 500', 500);
	};
	const remove = (id: string) => {
		backend.atoms = backend.atoms.filter((other) => other.id !== id);
	};
	const requests = {
		...atomRequests,
		async listAtoms(limit: number, offset: number) {
			backend.pages.push(offset);
			const { atoms } = backend;
			await answer();
			return { items: atoms.slice(offset, offset + limit), total: atoms.length };
		},
		async commitAtom(id: string, action: SuggestedAction) {
			backend.commits.push([id, action]);
			await answer();
			if (['archive', 'task', 'note'].includes(action.kind)) remove(id);
		},
		async deleteAtom(id: string) {
			await answer();
			remove(id);
		},
		...more
	};
	return { store: new FlowStore(requests), backend };
}

const many = (count: number) => Array.from({ length: count }, (_, i) => atom(`a${i}`));
const ids = (atoms: Atom[]) => atoms.map(({ id }) => id);

test('every atom is reached page by page, whatever leaves the list on the way', async () => {
	const { store, backend } = world(many(160));
	await store.loadAtoms();
	await Promise.all([store.archiveAtom('a3'), store.archiveAtom('a49'), store.deleteAtom('a7')]);
	backend.refuse = true;
	await store.archiveAtom('a8');
	backend.refuse = false;
	const crossing = store.archiveAtom('a9');
	await Promise.all([store.loadMoreAtoms(), crossing]);
	await store.createTaskFromAtom('a60');
	for (let page = 3; page <= 5; page++) await store.loadMoreAtoms();

	expect(ids(store.allAtoms)).toEqual(ids(backend.atoms));
	expect(store.atomsTotal).toBe(155);
	const asked = backend.pages.length;
	await store.loadMoreAtoms();
	expect(backend.pages).toHaveLength(asked);
});

test('a failed page is asked for again', async () => {
	const { store, backend } = world(many(60));
	await store.loadAtoms();
	backend.refuse = true;
	await store.loadMoreAtoms();
	expect(store).toMatchObject({ error: 'HTTP 500', loading: false, atomsOffset: 0 });
	backend.refuse = false;
	await store.loadMoreAtoms();
	expect(backend.pages).toEqual([0, 50, 50]);
	expect(store).toMatchObject({ error: null, atomsOffset: 50, atomsTotal: 60 });
});

test.each(['loadAtoms', 'deleteAtom'] as const)(
	'a reload that is asked for during %s follows it, once',
	async (name) => {
		const { store, backend } = world(many(3));
		await store.loadAtoms();
		const earlier = store[name]('a0');
		const reloads = [store.loadAtoms(), store.loadAtoms()];
		backend.atoms = [atom('new'), ...backend.atoms];
		backend.pages = [];
		await Promise.all(reloads);
		expect(ids(store.allAtoms)).toEqual(ids(backend.atoms));
		expect(backend.pages).toEqual([0]);
		await earlier;
		expect(store.loading).toBe(false);
	}
);

test('a page that is older than a next step doesn’t undo it', async () => {
	const old = deferred<{ items: Atom[]; total: number }>();
	const { store } = world([], { listAtoms: () => old.promise });
	const loading = store.loadAtoms();
	await Promise.all([store.archiveAtom('a0'), store.advanceAtom('a1')]);
	old.resolve({ items: many(3), total: 3 });
	await loading;
	expect(store.allAtoms).toMatchObject([{ id: 'a1', status: 'committed' }, { id: 'a2' }]);
	expect(store.atomsTotal).toBe(2);
});

test('an answer without a total ends the list, and an atom that it repeats is listed once', async () => {
	const listAtoms = async () => ({ items: [atom('a'), atom('b'), atom('a')] });
	const { store } = world([], { listAtoms });
	await store.loadAtoms();
	expect(ids(store.allAtoms)).toEqual(['a', 'b']);
	expect(store.atomsTotal).toBe(2);
});

test('the tabs tell what waits from what is being worked', async () => {
	const outcome = { action: 'start' };
	const { store } = world([
		atom('captured'),
		atom('clarified', { status: 'clarified' }),
		atom('committed', { status: 'committed' }),
		atom('completed', { status: 'completed' }),
		atom('guided', { guide_outcome: outcome }),
		atom('guided to the end', { status: 'completed', guide_outcome: outcome })
	]);
	await store.loadAtoms();
	expect(ids(store.atoms)).toEqual(['committed', 'guided', 'guided to the end']);
	store.setTab('captured');
	expect(ids(store.atoms)).toEqual(['captured', 'clarified']);
	expect(store.tabCounts).toEqual({ active: 3, captured: 2, all: 6 });
});

test.each([
	['advanceAtom', 'start', 'Start', {}, 'committed'],
	['completeAtom', 'complete', 'Complete', {}, 'completed'],
	['archiveAtom', 'archive', 'Archive', { note: 'later' }, undefined]
] as const)('%s shows at once, and a refusal takes back only itself', async (name, ...expected) => {
	const [kind, label, args, status] = expected;
	const { store, backend } = world(many(4));
	await store.loadAtoms();

	backend.refuse = true;
	const refused = store[name]('a1', 'later');
	backend.refuse = false;
	const accepted = store.archiveAtom('a2');
	expect(store.allAtoms.find(({ id }) => id === 'a1')?.status).toBe(status);
	await Promise.all([refused, accepted]);

	expect(backend.commits[0]).toEqual(['a1', { kind, label, score: 1, args }]);
	expect(store.allAtoms).toEqual(backend.atoms);
	expect(ids(store.allAtoms)).toEqual(['a0', 'a1', 'a3']);
	expect(store).toMatchObject({ atomsTotal: 3, error: 'HTTP 500' });
});

test('a deleted thought goes at once, without hiding the others, and a refused one comes back', async () => {
	const { store, backend } = world(many(2));
	await store.loadAtoms();
	backend.refuse = true;
	const refused = store.deleteAtom('a0');
	expect(ids(store.allAtoms)).toEqual(['a1']);
	expect(store).toMatchObject({ error: null, loading: false });
	await refused;
	expect(ids(store.allAtoms)).toEqual(['a0', 'a1']);
	expect(store).toMatchObject({ atomsTotal: 2, error: 'HTTP 500', loading: false });
	backend.refuse = false;
	await store.deleteAtom('a0');
	expect(ids(store.allAtoms)).toEqual(['a1']);
	expect(store).toMatchObject({ atomsTotal: 1, error: null });
});

test('a new transcription replaces the atoms of the old one', async () => {
	const { store, backend } = world(many(3), {
		async recoverCapture(backupId, language) {
			backend.atoms = [atom(`${backupId} ${language}`), atom('a1')];
			return {
				success: true,
				atoms: backend.atoms.slice(0, 1),
				superseded_atom_ids: ['a2'],
				stale_reference_count: 1
			};
		}
	});
	await store.loadAtoms();
	expect(await store.retranscribeAtom('a0', 'b1', 'sv')).toEqual({
		atomCount: 1,
		staleReferences: 1
	});
	expect(ids(store.allAtoms)).toEqual(['b1 sv', 'a1']);
});

test.each([
	[json({ success: false }), 'Re-transcription failed'],
	[json({ success: false, error: 'Too quiet' }), 'Too quiet'],
	[json({}, 410), 'Re-transcription failed (HTTP 410)']
])('a failed transcription is the caller’s to show', async (answer, text) => {
	vi.stubGlobal('fetch', async () => answer);
	const { store } = world(many(1));
	await store.loadAtoms();
	await expect(store.retranscribeAtom('a0', 'b1', 'sv')).rejects.toThrow(text);
	expect(store).toMatchObject({ atomsTotal: 1, error: null });
});

test('the next user finds nothing of the last one, not even a late answer', async () => {
	const late = deferred<{ items: Atom[] }>();
	const { store, backend } = world(many(2));
	await store.loadAtoms();
	const slow = world([], { listAtoms: () => late.promise }).store;
	const loading = slow.loadAtoms();
	backend.refuse = true;
	const refused = store.archiveAtom('a0');
	authStore.signIn({ access_token: tokenFor('bob') });
	late.resolve({ items: many(2) });
	await Promise.all([loading, refused]);
	const fresh = { allAtoms: [], atomsTotal: 0, error: null, loading: false };
	expect(store).toMatchObject(fresh);
	expect(slow).toMatchObject(fresh);
});

test('without a sign-in the list leads to the login page, and other actions say so', async () => {
	authStore.clearAuth();
	const { store, backend } = world(many(1));
	await store.archiveAtom('a0');
	expect(store.error).toBe('Authentication required');
	localStorage.setItem('auth', '{broken');
	await store.loadAtoms();
	expect(assign.mock.calls).toEqual([['/login']]);
	expect(store).toMatchObject({ error: null, loading: false });
	expect(backend.pages).toEqual([]);
});

test('a sign-in that fits into no storage is one all the same', async () => {
	localStorage.setItem('auth', '{"token":null}');
	const { store } = world(many(1));
	await store.loadAtoms();
	expect(store.allAtoms).toHaveLength(1);
});

test('a sign-in that ends meanwhile keeps the way back', async () => {
	history.replaceState(null, '', '/flow?tab=all');
	vi.stubGlobal('fetch', async () => json({}, 401));
	const store = new FlowStore();
	await store.loadAtoms();
	expect(new Set(assign.mock.calls.flat())).toEqual(
		new Set(['/login?redirect=%2Fflow%3Ftab%3Dall'])
	);
	expect(store).toMatchObject({ error: null, loading: false });
});

test('allowed directions make an atom active at once, and a refusal brings the earlier work back', async () => {
	const refused = deferred<void>();
	const earlier = { id: 'b1', status: 'completed' };
	const { store } = world(many(2), {
		findDirections: async () => ({
			directions: [{ id: 'd1', type: 'draft', label: 'Write a first draft' }]
		}),
		listBranches: async () => [earlier] as never,
		async allowDirections() {
			await refused.promise;
			throw new ApiError('HTTP 500', 500);
		}
	});
	const { directions } = store;
	await Promise.all([
		store.loadAtoms(),
		directions.loadBranches('a1'),
		directions.loadDirections('a1')
	]);
	expect(store.tabCounts).toMatchObject({ active: 0, captured: 2 });

	const allowed = directions.allowDirections('a1', ['d1', 'd2']);
	expect(store.branchesMap.get('a1')).toMatchObject([
		{ id: 'temp-d1', direction_type: 'draft', direction_label: 'Write a first draft' },
		{ id: 'temp-d2', direction_type: 'research', direction_label: '' }
	]);
	expect(ids(store.activeAtoms)).toEqual(['a1']);

	refused.resolve();
	await expect(allowed).rejects.toThrow('HTTP 500');
	expect(store.branchesMap.get('a1')).toEqual([earlier]);
	expect(store.tabCounts).toMatchObject({ active: 0, captured: 2 });
});

test('what the guide made of an atom counts wherever it arrives', async () => {
	const metadata = { guide_outcome: { action: 'start' }, guide_outcome_label: 'Started' };
	const bare = { id: 'a', title: 'a', status: 'captured' };
	vi.stubGlobal('fetch', async () =>
		json([
			{ ...bare, atom_metadata: metadata },
			{ ...bare, id: 'b', metadata },
			{ ...bare, id: 'c' }
		])
	);
	const store = new FlowStore();
	await store.loadAtoms();
	expect(store.activeAtoms).toMatchObject([
		{ id: 'a', metadata, guide_outcome: { action: 'start' }, guide_outcome_label: 'Started' },
		{ id: 'b', atom_metadata: metadata, guide_outcome: { action: 'start' } }
	]);
	expect(store.capturedAtoms).toMatchObject([
		{ id: 'c', guide_outcome: null, suggested_actions: [], created_at: expect.any(String) }
	]);
});
