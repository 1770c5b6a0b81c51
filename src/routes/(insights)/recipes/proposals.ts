import type { AgentTransaction, RulePayload } from '#lib/agents/transactions.ts';
import type { PillTone } from '#lib/ui/styles.ts';
import type { Recipe } from './recipe.ts';

/** What an agent asks for. */
export type ProposalKind = 'create' | 'change' | 'retire' | 'enable' | 'delete';

export const PROPOSAL_BADGES: Record<ProposalKind, { label: string; tone: PillTone }> = {
	create: { label: 'New recipe', tone: 'accent' },
	change: { label: 'Edit', tone: 'info' },
	retire: { label: 'Retire', tone: 'attention' },
	enable: { label: 'Re-enable', tone: 'success' },
	delete: { label: 'Delete', tone: 'danger' }
};

export const APPROVE_LABELS: Record<ProposalKind, string> = {
	create: 'Approve',
	change: 'Approve edit',
	retire: 'Approve retiring',
	enable: 'Approve re-enabling',
	delete: 'Approve deleting'
};

export const PROPOSAL_OUTCOMES: Record<ProposalKind, string> = {
	create: 'is now in force',
	change: 'was updated',
	retire: 'was retired',
	enable: 'is back in force',
	delete: 'was deleted'
};

const PROPOSAL_FIELDS: [keyof RulePayload, string][] = [
	['title', 'Title'],
	['summary', 'Summary'],
	['body', 'Rule text (replaced)'],
	['triggers', 'Triggers (replaced)'],
	['kind', 'Kind'],
	['review_by', 'Review date']
];

/** Agents fill in the payload, so it may hold anything. */
export function payloadText({ action_payload }: AgentTransaction, key: keyof RulePayload): string {
	const value: unknown = action_payload?.[key];
	return typeof value === 'string' ? value : '';
}

export function payloadTriggers({ action_payload }: AgentTransaction): string[] {
	const triggers: unknown = action_payload?.triggers;
	return Array.isArray(triggers) ? triggers.map(String) : [];
}

/** A field that is there is to be changed, even to nothing. */
const changedFields = ({ action_payload }: AgentTransaction) =>
	PROPOSAL_FIELDS.filter(([key]) => key in (action_payload ?? {})).map(([, label]) => label);

export function proposalKind(transaction: AgentTransaction): ProposalKind {
	const { action_type, action_payload } = transaction;
	if (action_type === 'propose_recipe') return 'create';
	if (action_type === 'delete_recipe_proposal') return 'delete';
	if (changedFields(transaction).length) return 'change';
	if (action_payload?.is_active === false) return 'retire';
	return action_payload?.is_active === true ? 'enable' : 'change';
}

export function changedFieldLabels(transaction: AgentTransaction): string[] {
	const is_active = transaction.action_payload?.is_active;
	const switched = is_active === false ? ['Turned off'] : is_active === true ? ['Turned on'] : [];
	return [...changedFields(transaction), ...switched];
}

export function matchingRecipe(
	transaction: AgentTransaction,
	recipes: Recipe[]
): Recipe | undefined {
	const slug = payloadText(transaction, 'slug');
	return slug ? recipes.find((recipe) => recipe.slug === slug) : undefined;
}

export function proposalTitle(transaction: AgentTransaction, recipes: Recipe[]): string {
	const title =
		proposalKind(transaction) === 'create'
			? payloadText(transaction, 'title')
			: matchingRecipe(transaction, recipes)?.title || payloadText(transaction, 'slug');
	return title || transaction.action_summary;
}
