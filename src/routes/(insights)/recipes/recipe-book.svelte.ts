import { SvelteMap, SvelteSet } from 'svelte/reactivity';
import {
	decideTransaction,
	isRuleTransaction,
	type AgentTransaction
} from '#lib/agents/transactions.ts';
import { messageOf, isMissing } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import { Visit } from '#lib/visit.ts';
import { PROPOSAL_OUTCOMES, proposalKind, proposalTitle } from './proposals.ts';
import type { Recipe } from './recipe.ts';
import * as recipeRequests from './requests.ts';

const requests = { ...recipeRequests, decideTransaction };
type Requests = Pick<
	typeof requests,
	'listRecipes' | 'listPendingTransactions' | 'updateRecipe' | 'deleteRecipe' | 'decideTransaction'
>;

type Decision = Parameters<typeof decideTransaction>[1];

const fallbacks: Record<Decision, string> = {
	approve: 'Could not approve that action.',
	reject: 'Could not reject that action.'
};

/** The user's recipes, and what agents propose to change about them. */
export class RecipeBook {
	readonly recipes: Latest<Recipe[]>;
	readonly proposals: Latest<AgentTransaction[]>;
	/** What became of the last action */
	readonly report = new StepReport(Infinity);
	/** Recipes that are being switched on or off */
	readonly toggling = new SvelteSet<number>();
	/** Proposals that are being decided, and how */
	readonly resolving = new SvelteMap<number, Decision>();
	readonly #requests: Requests;
	readonly visit = new Visit();

	constructor(given: Requests = requests) {
		this.#requests = given;
		this.recipes = new Latest(given.listRecipes);
		this.proposals = new Latest(async () =>
			(await given.listPendingTransactions()).filter(isRuleTransaction)
		);
	}

	loadProposals = async () => {
		await this.proposals.load();
		const { error } = this.proposals;
		if (error) console.error('Could not load pending proposals:', error);
	};

	reload = async () => {
		await Promise.all([this.recipes.load(), this.loadProposals()]);
	};

	async toggle({ id, title, is_active }: Recipe) {
		if (this.toggling.has(id)) return;
		this.toggling.add(id);
		this.report.clear();
		try {
			await this.#requests.updateRecipe(id, { is_active: !is_active });
			this.recipes.data = this.recipes.data?.map((recipe) =>
				recipe.id === id ? { ...recipe, is_active: !is_active } : recipe
			);
			this.report.succeed(
				is_active
					? `“${title}” is disabled. Agents no longer see it.`
					: `“${title}” is active. Agents see it in the index.`
			);
		} catch (error) {
			this.#fail(title, messageOf(error, 'Could not update the recipe.'));
		}
		this.toggling.delete(id);
		void this.reload();
	}

	/** Throws what its dialog is to say. */
	async delete({ id, title }: Recipe) {
		this.report.clear();
		try {
			await this.#requests.deleteRecipe(id);
		} catch (error) {
			// The answer to an earlier press got lost
			if (!isMissing(error))
				throw new Error(messageOf(error, 'Could not delete the recipe.'), { cause: error });
		}
		this.recipes.data = this.recipes.data?.filter((recipe) => recipe.id !== id);
		this.report.succeed(`“${title}” was deleted.`);
		void this.reload();
	}

	async resolve(transaction: AgentTransaction, decision: Decision) {
		const { id } = transaction;
		if (this.resolving.has(id)) return;
		this.resolving.set(id, decision);
		this.report.clear();
		const title = proposalTitle(transaction, this.recipes.data ?? []);
		try {
			const { status, error_message } = await this.#requests.decideTransaction(
				id,
				decision,
				recipeRequests.recipeRequestError(fallbacks[decision])
			);
			if (decision === 'approve' && status === 'failed')
				this.#fail(title, error_message || 'That proposal could not be applied.');
			else {
				this.proposals.data = this.proposals.data?.filter((proposal) => proposal.id !== id);
				// Another tab may have been quicker, and then its decision holds
				const isRejected = decision === 'reject' ? status !== 'executed' : status === 'rejected';
				this.report.succeed(
					isRejected
						? `The proposal for “${title}” was rejected.`
						: `“${title}” ${PROPOSAL_OUTCOMES[proposalKind(transaction)]}.`
				);
			}
		} catch (error) {
			this.#fail(title, messageOf(error, 'Could not resolve that proposal.'));
		}
		// It may have been decided elsewhere, and then its buttons could only fail
		void this.recipes.load();
		await this.loadProposals();
		this.resolving.delete(id);
	}

	#fail(title: string, message: string) {
		this.report.fail(message);
		this.visit.report(title, message);
	}
}
