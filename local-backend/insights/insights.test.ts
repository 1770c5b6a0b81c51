// @vitest-environment node
import { expect, test } from 'vitest';
import type { AgentTransaction } from '../../src/lib/agents/transactions.ts';
import type { Atom } from '../../src/lib/capture/atoms/atom.ts';
import type { ActionLogEntry } from '../../src/routes/(insights)/insights/action-log/entry.ts';
import type { CleanupLogEntry } from '../../src/routes/(insights)/insights/cleanup/cleanup.ts';
import type { Decision } from '../../src/routes/(insights)/insights/decisions/decision.ts';
import type { Recipe } from '../../src/routes/(insights)/recipes/recipe.ts';
import { addAtom } from '../capture/atoms.ts';
import { freshPerson } from '../test-person.ts';
import { people } from '../world.ts';

type Somebody = Awaited<ReturnType<typeof freshPerson>>;

/**
 * Asks for inactive recipes too, so that a retired one can be told from a deleted one.
 */
const recipesOf = async (person: Somebody): Promise<Recipe[]> =>
	(await person.ask('GET', '/api/v1/recipes?include_inactive=true')).body.recipes;

test('a recipe gets a name of its own, grows with each change, and is nobody else’s', async () => {
	const [anna, bo] = await Promise.all([freshPerson(), freshPerson()]);
	const input = {
		title: 'Møter på fredag',
		summary: 'None',
		body: ' As typed ',
		review_by: '2020-01-01'
	};
	// The same input is sent twice on purpose. Both titles become “moter-pa-fredag”, which the
	// second can't have any more, so it gets “-2”.
	const { body: first } = await anna.ask('POST', '/api/v1/recipes', input);
	const { body: second } = await anna.ask('POST', '/api/v1/recipes', input);
	expect([first.slug, second.slug]).toEqual(['moter-pa-fredag', 'moter-pa-fredag-2']);
	// The spaces around the body must survive, and a review date in the past makes the recipe due
	// at once.
	expect(first).toMatchObject({
		body: ' As typed ',
		review_due: true,
		version: 1,
		is_active: true
	});

	const address = `/api/v1/recipes/${first.id}`;
	const changes = { is_active: false, review_by: null };
	// Sends the same change twice. Only the first one alters anything, so the version goes from 1
	// to 2 and stays there.
	for (const sent of [changes, changes]) await anna.ask('PATCH', address, sent);
	expect((await anna.ask('GET', address)).body).toMatchObject({ version: 2, review_due: false });
	const { body: index } = await anna.ask('GET', '/api/v1/recipes?include_inactive=false');
	expect(index.recipes.map(({ slug }: Recipe) => slug)).not.toContain(first.slug);

	expect((await anna.ask('PATCH', address, { title: ' ' })).status).toBe(422);
	// Somebody else's recipe answers like one that doesn't exist. The PATCH sends an empty change,
	// which would be valid for the owner, so the 404 comes from ownership alone.
	for (const method of ['GET', 'PATCH', 'DELETE'])
		expect((await bo.ask(method, address, method === 'PATCH' ? {} : undefined)).status).toBe(404);
});

test('approving a proposal does what it says, and once', async () => {
	const anna = await freshPerson();
	const { body } = await anna.ask('GET', '/api/v1/connections/transactions/pending');
	// Picks the six rule proposals that recipe-proposals.ts leaves waiting for a new person.
	const rules = (body.transactions as AgentTransaction[]).filter(({ action_type }) =>
		action_type.includes('recipe')
	);
	const approve = async ({ id }: AgentTransaction) =>
		(await anna.ask('POST', `/api/v1/connections/transactions/${id}/approve`)).body;
	const outcomes = [];
	// Approves one after another, in the order of the list, because the expected outcomes are
	// compared by position. The first proposal is approved again at the end and must answer as
	// before.
	for (const rule of [...rules, rules[0]!]) outcomes.push(await approve(rule));
	const done = { status: 'executed', error_message: null };
	const gone = 'There is no recipe “newsletter-every-month” any more.';
	expect(outcomes).toEqual([
		...Array(5).fill(done),
		{ status: 'failed', error_message: gone },
		done
	]);
	const recipes = await recipesOf(anna);
	// Newest first. The old price list is deleted, the quiet Fridays are back and the short words
	// are retired. A second approval that had run again would show up here as
	// “orders-above-five-hundred-2”.
	expect(recipes.map(({ slug, is_active }) => [slug, is_active])).toEqual([
		['orders-above-five-hundred', true],
		['receipts-for-the-accountant', true],
		['quiet-fridays', true],
		['weekly-report', true],
		['short-words-in-minutes', false]
	]);
	expect(recipes[1]!.summary).toContain('by the 3rd');
});

test('cleanup links and merges, and an undo takes back just that, for good', async () => {
	const anna = await freshPerson();
	const twice = { title: 'Call Jonas Weber about the paper' };
	// Added straight to the table with the same title, so the two form one group of literal
	// duplicates, in which the earlier one is kept.
	const [kept, double] = [twice, twice].map((details) => addAtom(people.get(anna.id)!, details));
	const run = async () => (await anna.ask('POST', '/api/v1/cleanup/agents/run')).body;
	const logs = async (query = ''): Promise<CleanupLogEntry[]> =>
		(await anna.ask('GET', `/api/v1/cleanup/logs${query}`)).body;
	// The ids of the two test thoughts that the app still lists, which shows from outside whether
	// one was put away.
	const listed = async () =>
		(await anna.ask('GET', '/api/v1/atoms')).body
			.filter(({ title }: Atom) => title === twice.title)
			.map(({ id }: Atom) => Number(id));

	const before = (await logs()).length;
	// These entries come from the cleanup that samples.ts runs while the person is made.
	expect(before).toBe(4);
	// One of the links is to a sample thought
	expect(await run()).toMatchObject({
		links_created: 3,
		duplicates_found: 1,
		duplicates_merged: 1
	});
	expect(await listed()).toEqual([kept!.id]);

	// Takes the first merge in the filtered log, which has to be the one from the run above and
	// not an older sample.
	const [merge] = await logs('?domain=atoms&agent_name=duplicate');
	const undo = () => anna.ask('POST', `/api/v1/cleanup/logs/${merge!.id}/undo`);
	const first = await undo();
	// A second undo must change nothing and give the same answer.
	expect(await undo()).toEqual(first);
	expect(await listed()).toEqual([double!.id, kept!.id]);
	// The restored pair is still found as a group, but neither its merge nor the links are done
	// again.
	expect(await run()).toMatchObject({ links_created: 0, duplicates_merged: 0 });
	// Three links and one merge make the four new entries. The undo marks an existing entry, and
	// the second run finds nothing to log.
	expect(await logs()).toHaveLength(before + 4);
});

test('decisions come from thoughts and meetings, with the words that name them', async () => {
	const anna = await freshPerson();
	const decisions: Decision[] = (await anna.ask('GET', '/api/v1/decisions')).body;
	// The decision is found by words in its title, so this depends on the sample thoughts and
	// meetings of a new person.
	const found = decisions.find(({ title }) => title.includes('twelve thousand'))!;
	expect(found).toMatchObject({ status: 'decided', risk_level: 'medium' });
	const { body } = await anna.ask('GET', `/api/v1/decisions/${found.id}/timeline`);
	expect(body.events).toContainEqual(
		expect.objectContaining({
			source_type: 'meeting',
			excerpt: 'That fits. We agreed on twelve thousand for the design and the first release.'
		})
	);
	const { body: open } = await anna.ask('GET', '/api/v1/decisions?status=deciding');
	expect(open.map(({ title }: Decision) => title)).toEqual([
		'Go with the two-step rollout, or wait for the new onboarding?'
	]);

	// samples.ts logs each decision thought with its title, which comes back here as the notes.
	const { body: log } = await anna.ask('GET', '/api/v1/action-log?domain=decision');
	expect(log.map(({ notes }: ActionLogEntry) => notes)).toContain(open[0].title);
});
