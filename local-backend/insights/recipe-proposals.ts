/*
 * Carries out approved proposals about recipes, and gives a new person some recipes with proposals
 * waiting for an answer. One handler for each kind of proposal checks the payload and passes it to
 * the functions in recipes.ts, the same ones the routes use. Proposals name a recipe by its slug,
 * which is looked up among the person's own recipes only at approval. The sample recipes must
 * therefore be added with titles that give the slugs used in the sample proposals.
 */
import { agentOf } from '../agents/connections.ts';
import { onApproval, waitingActions } from '../agents/transactions.ts';
import { dateOf, DAY_MS } from '../days.ts';
import { checked, refuse } from '../request.ts';
import { onNewPerson, type Person } from '../world.ts';
import {
	addRecipe,
	changeRecipe,
	newRecipe,
	recipeChanges,
	recipesOf,
	removeRecipe
} from './recipes.ts';

/**
 * Time passes between a proposal and its approval, so the recipe may be gone by then. The refusal
 * ends the handler, and its text becomes the error message of the transaction.
 */
const recipeNamed = (person: Person, slug: unknown) =>
	recipesOf(person).find((recipe) => recipe.slug === slug) ??
	refuse(404, `There is no recipe “${slug}” any more.`);

// The schema fills in what a proposal leaves out, such as no review date and being active. The
// recipe's slug is worked out afresh from the title.
onApproval('propose_recipe', (person, payload) => {
	addRecipe(person, checked(newRecipe, payload));
});
// The slug only finds the recipe. It is taken out so that the remaining fields can be checked as a
// partial change.
onApproval('update_recipe_proposal', (person, { slug, ...changes }) =>
	changeRecipe(recipeNamed(person, slug), checked(recipeChanges, changes))
);
// Needs nothing but the slug: a reason in the payload is not used here.
onApproval('delete_recipe_proposal', (person, { slug }) => {
	removeRecipe(recipeNamed(person, slug));
});

/**
 * Counts in whole UTC days and then shifts, so -3 gives the date three days ago.
 */
const dayFromNow = (days: number) => dateOf(Math.floor(Date.now() / DAY_MS) + days);

onNewPerson((person) => {
	// Whoever has never captured anything has no rules yet either
	if (!person.has_captured_before) return;
	// Later spreads win: the defaults give way to the recipe, and both give way to the rest. The
	// added row is returned because a proposal below needs its slug.
	const add = (
		recipe: Pick<Parameters<typeof addRecipe>[1], 'title' | 'summary' | 'body'>,
		rest = {}
	) =>
		addRecipe(person, {
			kind: 'policy',
			triggers: [],
			review_by: null,
			is_active: true,
			...recipe,
			...rest
		});
	// Recipes are listed newest first, so this one, added first, comes last. The delete proposal
	// below is about it.
	add(
		{
			title: 'Old price list',
			summary: 'Offers before the summer used the prices of last year.',
			body: 'Use the prices of last year for every offer dated before 1 July.'
		},
		{ triggers: ['offer', 'price list'], is_active: false }
	);
	add({
		title: 'Short words in minutes',
		summary: 'Minutes say what was decided, not who said what.',
		body: 'Write one line for each decision.\n\nDon’t quote people. They speak more freely then.'
	});
	// Its review date has already passed, so it shows up as due for review.
	add(
		{
			title: 'Weekly report',
			summary: 'Collect what was finished, then what is stuck, on half a page.',
			body: '1. List the tasks that were finished since Monday.\n2. Name what is stuck, and who could help.\n3. Stop after half a page.'
		},
		{ kind: 'procedure', triggers: ['report', 'friday'], review_by: dayFromNow(-3) }
	);
	// Starts out inactive, so that the proposal to bring it back has something to change.
	add(
		{
			title: 'Quiet Fridays',
			summary: 'No meetings on Fridays after noon.',
			body: 'Never offer a time after 12:00 on a Friday.\n\nWhy: that is when the long texts get written.'
		},
		{ triggers: ['meeting', 'calendar', 'invite'], is_active: false }
	);
	const receipts = add(
		{
			title: 'Receipts for the accountant',
			summary: 'Receipts go to Priya by the 5th, as one file for each month.',
			body: 'Put the receipts of a month into **one** file.\n\nSend it to Priya by the 5th. Ask before you send anything else.'
		},
		{ triggers: ['receipt', 'priya', 'accounting'], review_by: dayFromNow(60) }
	);

	// The slugs written out here follow from the titles above: “Quiet Fridays” becomes
	// “quiet-fridays”. If a title changes, its slug here has to change too, or the approval fails.
	// The last proposal names a recipe that was never added, so approving it shows such a failure.
	waitingActions(person, agentOf(person), [
		{
			action_type: 'propose_recipe',
			action_summary: 'Propose the rule “Orders above five hundred”',
			action_payload: {
				title: 'Orders above five hundred',
				summary: 'Ask before ordering anything that costs more than five hundred.',
				body: 'Show the offer and wait for a yes.\n\nWhy: two orders were sent back last month.',
				triggers: ['order', 'invoice'],
				kind: 'policy'
			}
		},
		{
			action_type: 'update_recipe_proposal',
			action_summary: 'Change the rule “Receipts for the accountant”',
			action_payload: {
				slug: receipts.slug,
				summary: 'Receipts go to Priya by the 3rd, as one file for each month.',
				body: 'Put the receipts of a month into **one** file.\n\nSend it to Priya by the 3rd.'
			}
		},
		{
			action_type: 'update_recipe_proposal',
			action_summary: 'Retire the rule “Short words in minutes”',
			action_payload: { slug: 'short-words-in-minutes', is_active: false }
		},
		{
			action_type: 'update_recipe_proposal',
			action_summary: 'Bring back the rule “Quiet Fridays”',
			action_payload: { slug: 'quiet-fridays', is_active: true }
		},
		{
			action_type: 'delete_recipe_proposal',
			action_summary: 'Delete the rule “Old price list”',
			action_payload: { slug: 'old-price-list', reason: 'No offer has used it since the summer.' }
		},
		{
			action_type: 'update_recipe_proposal',
			action_summary: 'Change the rule “Newsletter every month”',
			// Deleted since the agent read it
			action_payload: { slug: 'newsletter-every-month', triggers: ['newsletter'] }
		}
	]);
});
