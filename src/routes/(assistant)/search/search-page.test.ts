/*
 * Checks the search page against requests that the test answers by hand, so that it decides when
 * and in which order answers arrive. The tables below cover refusals, the mapping of semantic hits
 * and the wording of types.
 */
import { expect, test, vi } from 'vitest';
import { ApiError } from '#lib/api/refusal.ts';
import type { SearchAnswer } from '#lib/search/search.ts';
import { resultOf } from './requests.ts';
import { resultTypeLabel } from './result-type-label.ts';
import { SearchPage } from './search-page.svelte.ts';

// Failed searches are logged by the page, and the refusals below would fill the test output.
vi.spyOn(console, 'error').mockReturnValue();

const found = (title: string): SearchAnswer => ({
	results: [{ id: title, type: 'task', title, content: '', metadata: {} }],
	total_results: 1
});

/** A search page whose requests wait to be answered, by what they were asked. */
function opened() {
	// Each entry holds a request's arguments along with its promise, resolve and reject, in the
	// order of asking.
	const asked: ({ what: unknown[] } & PromiseWithResolvers<SearchAnswer>)[] = [];
	const ask = (...what: unknown[]) => {
		asked.push({ what, ...Promise.withResolvers<SearchAnswer>() });
		return asked.at(-1)!.promise;
	};
	return { asked, page: new SearchPage({ searchWords: ask, searchMeaning: ask, resultOf }) };
}

/**
 * Moves the clock by nothing, but lets the promise callbacks that are waiting run.
 */
const settled = () => vi.advanceTimersByTimeAsync(0);

test('typing asks once it pauses, a choice asks at once, and only the latest answer counts', async () => {
	vi.useFakeTimers();
	const { asked, page } = opened();
	page.type('bud');
	expect(page.searching).toBe(true);
	// One millisecond short of the 300 ms pause, so typing again must start the wait anew. The
	// choice then searches at once and drops that wait, which leaves a single request even after
	// another second.
	vi.advanceTimersByTime(299);
	page.type('budget');
	page.choose({ typeFilter: 'task' });
	vi.advanceTimersByTime(1000);
	expect(asked.map(({ what }) => what)).toEqual([['budget', 'task']]);

	page.choose({ typeFilter: null });
	// The newer request is answered first; the older answer that follows must not replace it.
	asked[1]!.resolve(found('new'));
	asked[0]!.resolve(found('old'));
	await settled();
	expect(page.results.map(({ title }) => title)).toEqual(['new']);

	page.choose({ mode: 'semantic' });
	// Emptying the box gives up the semantic search still open, so its late answer must change
	// nothing.
	page.type('');
	asked[2]!.resolve(found('late'));
	await settled();
	expect([page.results, page.searching]).toEqual([[], false]);
	vi.useRealTimers();
});

test.each([
	[404, 'semantic', /^Semantic search is not switched on/, true, 0],
	[403, 'semantic', /^No$/, true, 1],
	[500, 'semantic', /^No$/, false, 1],
	[404, 'keyword', /^No$/, false, 1]
] as const)('a %s to a %s search', async (status, mode, text, isForbidden, kept) => {
	const { asked, page } = opened();
	// The query is still empty here, so this choice sends no request and asked[0] belongs to the
	// search below.
	page.choose({ mode });
	page.query = 'budget';
	const first = page.search();
	asked[0]!.resolve(found('kept'));
	await first;
	const second = page.search();
	asked[1]!.reject(new ApiError('No', status));
	await second;
	expect(page.error).toMatch(text);
	expect([page.isForbidden, page.results.length]).toEqual([isForbidden, kept]);
	page.choose({ mode: 'keyword' });
	// Nothing is awaited: the old error has to go as soon as the new search starts.
	expect(page.error).toBe(null);
});

test.each([
	[{ entity_id: 5, entity_type: 'meeting', name: 'A', title: 'B' }, ['5', 'meeting', 'A']],
	[{ atom_id: 7, score: 0.5 }, ['7', 'atom', 'Untitled']],
	[{ entity_id: null, title: 'B' }, ['sem_3', 'unknown', 'B']]
])('the hit %o becomes a result', (hit, [id, type, title]) => {
	expect(resultOf(hit, 3)).toMatchObject({ id, type, title, content: '' });
});

test.each([
	['action_point', 'Action point'],
	['call_note', 'Call note'],
	['constructor', 'Constructor'],
	[undefined, 'Item']
])('the type %s reads %s', (type, label) => {
	expect(resultTypeLabel(type)).toBe(label);
});
