import { beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { tokenFor } from '#lib/testing.ts';
import { CleanupStore } from './cleanup/cleanup-store.svelte.ts';
import {
	canUndo,
	confidenceBand,
	type CleanupDashboard,
	type CleanupLogEntry,
	type CleanupRunResult,
	type UndoAnswer
} from './cleanup/cleanup.ts';
import { DecisionBook } from './decisions/decision-book.svelte.ts';
import type { Decision, DecisionEvent } from './decisions/decision.ts';

beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());

test.each([
	[0, '0% · low confidence', 'danger'],
	[0.499, '50% · low confidence', 'danger'],
	[0.5, '50% · medium confidence', 'attention'],
	[0.799, '80% · medium confidence', 'attention'],
	[0.8, '80% · high confidence', 'success']
])('a confidence of %d reads "%s"', (confidence, label, tone) => {
	expect(confidenceBand(confidence)).toEqual({ label, tone });
});

test.each([
	[{ created_at: '2026-01-01T01:00:00' }, true],
	[{ created_at: '2026-01-01T00:00:00' }, false],
	[{ created_at: null }, true],
	[{ created_at: null, undone: true }, false]
])('%j can be undone: %s', (entry, possible) => {
	const now = Date.parse('2026-01-31T00:00:00Z');
	expect(canUndo({ undone: false, ...entry } as CleanupLogEntry, now)).toBe(possible);
});

const entry = (id: number) => ({ id, undone: false }) as CleanupLogEntry;

/** Requests whose answers the test sends, in whatever order. */
function answers<Answer>() {
	const all: PromiseWithResolvers<Answer>[] = [];
	const request = vi.fn(() => {
		all.push(Promise.withResolvers());
		return all.at(-1)!.promise;
	});
	return { all, request };
}

function cleanup() {
	const [dashboard, logs] = [answers<CleanupDashboard>(), answers<CleanupLogEntry[]>()];
	const [undo, run] = [answers<UndoAnswer>(), answers<CleanupRunResult>()];
	const store = new CleanupStore({
		fetchDashboard: dashboard.request,
		fetchLogs: logs.request,
		undoLog: undo.request,
		runCleanup: run.request
	});
	return { store, dashboard, logs, undo, run };
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

test('the changes shown passed the filters that were chosen last', async () => {
	const { store, logs } = cleanup();
	store.visit();
	store.filter({ agent: 'l' });
	store.filter({ agent: 'li' });
	expect(logs.request).toHaveBeenLastCalledWith('', 'li');
	logs.all[2]!.resolve([]);
	await settled();
	logs.all[1]!.resolve([entry(1)]);
	await settled();
	expect(store.logs).toEqual([]);

	// That nobody is called so says nothing about the others
	store.filter({ agent: '' });
	expect(store.logs).toBeUndefined();
	logs.all[3]!.resolve([entry(1)]);
	await settled();
	store.filter({ domain: 'tasks' });
	logs.all[4]!.reject(new ApiError('HTTP 500: No', 500));
	await settled();
	expect(store).toMatchObject({ logs: undefined, error: 'HTTP 500: No' });
});

test('an undo is sent once, and a list that is older leaves it undone', async () => {
	const { store, logs, undo } = cleanup();
	store.visit();
	logs.all[0]!.resolve([entry(1), entry(2)]);
	await settled();
	void store.load();
	for (const { id } of [entry(1), entry(1), entry(2)]) void store.undo(entry(id));
	expect(undo.request).toHaveBeenCalledTimes(2);
	undo.all[0]!.resolve({ undone_at: null });
	await settled();
	expect([...store.undoing]).toEqual([2]);
	logs.all[1]!.resolve([entry(1), entry(2)]);
	await settled();
	expect(store.logs!.map(({ undone }) => undone)).toEqual([true, false]);
});

test('the next person sees nothing of the last one’s cleanup', async () => {
	authStore.signIn({ access_token: tokenFor('anna') });
	const { store, dashboard, logs, run } = cleanup();
	store.visit();
	dashboard.all[0]!.resolve({} as CleanupDashboard);
	logs.all[0]!.resolve([entry(1)]);
	void store.run();
	await settled();
	authStore.signIn({ access_token: tokenFor('bo') });
	run.all[0]!.resolve({} as CleanupRunResult);
	await settled();
	const nothing = { dashboard: undefined, logs: undefined, lastRunResult: undefined };
	expect(store).toMatchObject({ ...nothing, running: false });
	expect(logs.request).toHaveBeenCalledTimes(1);
});

test('the timeline belongs to the decision picked last, and holds up no list', async () => {
	const [first, second] = [1, 2].map((id) => ({ id, status: 'decided' }) as Decision);
	const timelines = answers<DecisionEvent[]>();
	const fetchDecisions = vi.fn(async (status: string) => (status ? [] : [first!, second!]));
	const book = new DecisionBook({ fetchDecisions, fetchTimeline: timelines.request });
	void book.load();
	await settled();
	expect(book.list).toMatchObject({ loading: false, data: [first, second] });
	void book.select(second!);
	timelines.all[1]!.resolve([{ type: 'later' }]);
	await settled();
	timelines.all[0]!.resolve([{ type: 'earlier' }]);
	await settled();
	expect(book.timeline.data).toEqual([{ type: 'later' }]);

	book.status = 'exploring';
	await book.load();
	expect(book.selected).toBe(second);
	expect(timelines.request).toHaveBeenCalledTimes(2);
	expect(fetchDecisions).toHaveBeenCalledTimes(2);
});
