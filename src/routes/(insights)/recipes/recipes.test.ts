import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentTransaction } from '#lib/agents/transactions.ts';
import { json } from '#lib/testing.ts';
import {
	changedFieldLabels,
	matchingRecipe,
	payloadTriggers,
	proposalKind,
	proposalTitle
} from './proposals.ts';
import { RecipeBook } from './recipe-book.svelte.ts';
import { matchesQuery, parseTriggers, type Recipe } from './recipe.ts';
import { listRecipes } from './requests.ts';

beforeEach(() => void vi.spyOn(console, 'error').mockReturnValue());
afterEach(() => vi.unstubAllGlobals());

const recipe = (id: number, details: Partial<Recipe> = {}) =>
	({ id, slug: `rule-${id}`, title: `Rule ${id}`, is_active: true, ...details }) as Recipe;

const asked = (action_type: string, action_payload?: unknown, id = 1) =>
	({ id, action_type, action_summary: 'In short', action_payload }) as AgentTransaction;
const update = (payload?: unknown) => asked('update_recipe_proposal', payload);

test.each([
	[asked('propose_recipe', { is_active: false }), 'create', ['Turned off']],
	[asked('delete_recipe_proposal', { title: 'x' }), 'delete', ['Title']],
	[update({ slug: 'a', is_active: false }), 'retire', ['Turned off']],
	[update({ slug: 'a', is_active: true }), 'enable', ['Turned on']],
	[update({ is_active: false, title: 'x' }), 'change', ['Title', 'Turned off']],
	[update({ review_by: null, body: 'x' }), 'change', ['Rule text (replaced)', 'Review date']],
	[update({ slug: 'a', is_active: 0 }), 'change', []],
	[update(null), 'change', []]
])('%j asks to %s', (transaction, kind, labels) => {
	expect(proposalKind(transaction)).toBe(kind);
	expect(changedFieldLabels(transaction)).toEqual(labels);
});

test.each([
	[asked('propose_recipe', { title: 'New', slug: 'rule-1' }), 'New'],
	[asked('propose_recipe', { title: 7, triggers: 'a' }), 'In short'],
	[update({ slug: 'rule-1', title: 'New' }), 'Rule 1'],
	[update({ slug: 'gone' }), 'gone'],
	[update({}), 'In short']
])('%j is titled "%s"', (transaction, title) => {
	expect(proposalTitle(transaction, [recipe(1)])).toBe(title);
	expect(payloadTriggers(transaction)).toEqual([]);
});

test('a proposal without a slug matches nothing', () => {
	expect(matchingRecipe(update({ slug: '' }), [recipe(1, { slug: '' })])).toBeUndefined();
});

test('triggers are words of their own, each once', () => {
	expect(parseTriggers(' Faktura,, mva\nfaktura ,\r\nOrg 9')).toEqual(['faktura', 'mva', 'org 9']);
});

test.each([
	['  FRIDAYS ', true],
	['SUMMER', true],
	['mva', true],
	['rule-1', true],
	['Big', false],
	['', true]
])('the search for "%s" finds it: %s', (query, found) => {
	const one = recipe(1, { title: 'Quiet Fridays', summary: 'In summer', triggers: ['mva', 'Big'] });
	expect(matchesQuery(one, query)).toBe(found);
});

test.each([
	[422, { detail: 'Too long' }, 'Too long'],
	[422, { detail: [{ msg: 'Too long' }] }, 'Could not load recipes.'],
	[400, null, 'Could not load recipes.'],
	[500, { detail: 'Table recipes is locked' }, 'Could not load recipes.']
])('a %i with %j says "%s"', async (status, body, text) => {
	vi.stubGlobal('fetch', async () => json(body, status));
	await expect(listRecipes()).rejects.toThrow(text);
});

test('proposals are decided each for itself, and read again also after a failure', async () => {
	const decisions = new Map<number, PromiseWithResolvers<{ status: string }>>();
	const decideTransaction = vi.fn((id: number) => {
		decisions.set(id, Promise.withResolvers());
		return decisions.get(id)!.promise;
	});
	let waiting = [1, 2, 3].map((id) => asked('propose_recipe', { title: `New ${id}` }, id));
	const book = new RecipeBook({
		listRecipes: async () => [],
		listPendingTransactions: async () => [...waiting, asked('send_mail')],
		updateRecipe: vi.fn(),
		deleteRecipe: vi.fn(),
		decideTransaction
	});
	await book.reload();
	const ids = () => book.proposals.data!.map(({ id }) => id);
	const [first, second, third] = book.proposals.data!;
	const both = [book.resolve(first!, 'approve'), book.resolve(second!, 'approve')];
	void book.resolve(first!, 'reject');
	waiting = waiting.slice(1);
	decisions.get(1)!.resolve({ status: 'executed' });
	await both[0];
	expect(book.report.status).toBe('“New 1” is now in force.');
	expect([...book.resolving.keys()]).toEqual([2]);
	expect(ids()).toEqual([2, 3]);

	// Decided elsewhere meanwhile
	waiting = waiting.slice(1);
	decisions.get(2)!.reject(new Error('Gone'));
	await both[1];
	expect(ids()).toEqual([3]);
	expect(book.report.failure?.message).toBe('Gone');

	const last = book.resolve(third!, 'approve');
	decisions.get(3)!.resolve({ status: 'failed' });
	await last;
	expect(ids()).toEqual([3]);
	expect(book.report.failure?.message).toBe('That proposal could not be applied.');
	expect(decideTransaction).toHaveBeenCalledTimes(3);
});
