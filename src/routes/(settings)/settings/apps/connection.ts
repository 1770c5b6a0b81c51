import type { AgentTransaction } from '#lib/agents/transactions.ts';
import { formatAge, formatTime, parseTime } from '#lib/time.ts';

/** An agent or outside app that acts on the user's account. */
export type AgentConnection = {
	id: number;
	agent_name: string;
	agent_type: string;
	/** "active", "paused" or "revoked" */
	status: string;
	total_actions: number;
	last_action_at?: string | null;
	created_at: string;
	/** Keys of what it may do, perhaps also some that are no longer offered */
	allowed_actions: string[];
};

/** Something that an agent can be allowed to do. */
export type AgentAction = {
	action: string;
	description: string;
	/** It widens somebody else's access */
	consent_required: boolean;
};

export type WaitingAction = AgentTransaction & { connectionId: number; connectionName: string };

const typeLabels = new Map([
	['mcp_client', 'MCP Client'],
	['api_key', 'API Key'],
	['oauth_app', 'OAuth App'],
	['agent', 'AI Agent']
]);

export const agentTypeLabel = (type: string) => typeLabels.get(type) ?? type;

export function formatLastActive(time: string | null | undefined, now = Date.now()): string {
	if (!time) return 'Never';
	if (!parseTime(time)) return 'Unknown';
	const days = (count: number) => (count < 7 ? `${count}d ago` : formatTime(time, 'date'));
	return formatAge(time, { suffix: ' ago', days }, now).replace('just now', 'Just now');
}

/** What a waiting action is about, in one line. */
export function transactionSummary(transaction: AgentTransaction): string {
	const { action_type, action_summary, action_payload } = transaction;
	const { title, slug, is_active } = action_payload ?? {};
	if (action_type === 'propose_recipe') return title || action_summary;
	const rule = slug && `the rule "${slug}"`;
	if (rule && action_type === 'delete_recipe_proposal') return `Delete ${rule}`;
	if (!rule || action_type !== 'update_recipe_proposal') return action_summary;
	if (is_active === false) return `Retire ${rule}`;
	return is_active ? `Re-enable ${rule}` : `Change ${rule}`;
}

/** How many of the offered actions it may do. */
export const countAllowed = ({ allowed_actions }: AgentConnection, offered: AgentAction[]) =>
	offered.filter(({ action }) => allowed_actions.includes(action)).length;
