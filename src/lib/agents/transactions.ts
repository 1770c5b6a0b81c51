import { apiClient, type RequestOptions } from '../api/json.ts';
import { path } from '../api/path.ts';

/** What an agent asks for, as far as it concerns one of the user's rules. */
export type RulePayload = {
	/** Names the rule; a new one has none yet */
	slug?: string;
	title?: string | null;
	summary?: string | null;
	body?: string | null;
	triggers?: string[] | null;
	kind?: string | null;
	review_by?: string | null;
	/** False retires the rule, true brings it back */
	is_active?: boolean;
	/** Why the agent wants it */
	reason?: string;
};

/** Something that an agent wants to do, and that may wait for the user's word. */
export type AgentTransaction = {
	id: number;
	action_type: string;
	action_summary: string;
	action_payload?: RulePayload | null;
	requested_at: string;
	/** "pending_approval" while it waits */
	status: string;
	agent_name?: string;
};

export type AgentDecisionResult = {
	/** "failed" when it was approved but couldn't be carried out */
	status: string;
	error_message?: string | null;
};

const ruleActions = ['propose_recipe', 'update_recipe_proposal', 'delete_recipe_proposal'];

/** Whether it makes, changes or deletes one of the user's rules. */
export const isRuleTransaction = ({ action_type }: Pick<AgentTransaction, 'action_type'>) =>
	ruleActions.includes(action_type);

export const decideTransaction = (
	id: number,
	decision: 'approve' | 'reject',
	options?: RequestOptions
) =>
	apiClient.post<AgentDecisionResult>(
		path`/api/v1/connections/transactions/${id}/${decision}`,
		null,
		options
	);
