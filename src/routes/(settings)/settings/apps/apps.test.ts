import { expect, test, vi } from 'vitest';
import type { AgentTransaction } from '#lib/agents/transactions.ts';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { formatTime } from '#lib/time.ts';
import { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import { ConnectedApps } from './connected-apps.svelte.ts';
import { formatLastActive, transactionSummary, type AgentConnection } from './connection.ts';
import { McpSetup } from './mcp-setup.svelte.ts';
import { WaitingActions } from './waiting-actions.svelte.ts';

const MINUTE = 60_000;
const now = Date.parse('2026-03-10T12:00:00Z');
const ago = (minutes: number) => new Date(now - minutes * MINUTE).toISOString();

test.each([
	[null, 'Never'],
	['soon', 'Unknown'],
	[ago(-5), 'Just now'],
	[ago(1.5), '1m ago'],
	[ago(24 * 60 - 1), '23h ago'],
	[ago(7 * 24 * 60 - 1), '6d ago'],
	[ago(7 * 24 * 60), formatTime(ago(7 * 24 * 60), 'date')]
])('active at %s reads "%s"', (time, text) => {
	expect(formatLastActive(time, now)).toBe(text);
});

test.each<[string, AgentTransaction['action_payload'], string]>([
	['propose_recipe', { title: 'Be kind' }, 'Be kind'],
	['propose_recipe', { title: '' }, 'Summary'],
	['update_recipe_proposal', { slug: 'a', is_active: false, body: 'x' }, 'Retire the rule "a"'],
	['update_recipe_proposal', { slug: 'a', is_active: true }, 'Re-enable the rule "a"'],
	['update_recipe_proposal', { slug: 'a', body: 'x' }, 'Change the rule "a"'],
	['delete_recipe_proposal', { slug: 'a' }, 'Delete the rule "a"'],
	['delete_recipe_proposal', null, 'Summary'],
	['create_task', { title: 'Buy milk' }, 'Summary']
])('%s with %j is titled %s', (action_type, action_payload, title) => {
	const transaction = { id: 1, requested_at: '', status: '', action_summary: 'Summary' };
	expect(transactionSummary({ ...transaction, action_type, action_payload })).toBe(title);
});

const connection = (id: number, changes: Partial<AgentConnection> = {}): AgentConnection => ({
	id,
	agent_name: `App ${id}`,
	agent_type: 'agent',
	status: 'active',
	total_actions: 0,
	created_at: ago(1),
	allowed_actions: ['old'],
	...changes
});

function connectedApps(...connections: AgentConnection[]) {
	const answers: PromiseWithResolvers<Pick<AgentConnection, 'allowed_actions'>>[] = [];
	const requests = {
		loadAgentConnections: vi.fn(async () => connections),
		loadAvailableActions: async () => [],
		revokeConnection: vi.fn(async () => true as const),
		setAllowedActions: vi.fn<(id: number, allowed: string[]) => (typeof answers)[0]['promise']>(
			() => {
				answers.push(Promise.withResolvers());
				return answers.at(-1)!.promise;
			}
		)
	};
	const waiting = new WaitingActions(new StepReport(Infinity), {
		loadTransactions: async () => [],
		decideTransaction: async () => ({ status: 'executed' })
	});
	return { apps: new ConnectedApps(requests, waiting), requests, answers };
}

test('permissions of two apps are saved side by side, and a refused one goes back alone', async () => {
	const { apps, requests, answers } = connectedApps(connection(1), connection(2));
	await apps.load();
	const shown = () => apps.connections.data!.map(({ allowed_actions }) => allowed_actions);
	const [one, two] = apps.connections.data!;

	const first = apps.togglePermission(one!, 'new');
	const second = apps.togglePermission(two!, 'old');
	expect(shown()).toEqual([['old', 'new'], []]);
	answers[1]!.reject(new ApiError('No', 403));
	await second;
	expect(shown()).toEqual([['old', 'new'], ['old']]);
	expect([...apps.connections.busy]).toEqual([1]);
	// The list that it would send is out of date
	await apps.togglePermission(one!, 'more');
	expect(requests.setAllowedActions).toHaveBeenCalledTimes(2);
	answers[0]!.resolve({ allowed_actions: ['new'] });
	await first;
	expect(shown()).toEqual([['new'], ['old']]);
	expect(apps.report.failure?.message).toBe('Failed to update permissions: No');
});

test('a change whose answer was lost shows as the backend has it', async () => {
	const { apps, requests, answers } = connectedApps(connection(1));
	await apps.load();
	requests.loadAgentConnections.mockResolvedValue([
		connection(1, { allowed_actions: ['old', 'new'] }),
		connection(2, { status: 'revoked' })
	]);
	const change = apps.togglePermission(apps.connections.data![0]!, 'new');
	answers[0]!.reject(new ConnectionError());
	await change;
	expect(apps.connections.data).toEqual([connection(1, { allowed_actions: ['old', 'new'] })]);
	expect(apps.report.failure).toBeUndefined();

	requests.revokeConnection.mockRejectedValue(new ConnectionError());
	requests.loadAgentConnections.mockRejectedValueOnce(new ConnectionError());
	await apps.revoke(connection(1));
	expect(apps.report.failure?.message).toMatch(/^Failed to revoke: /);
	expect(apps.connections.error).toBeUndefined();
	requests.loadAgentConnections.mockResolvedValue([connection(1, { status: 'revoked' })]);
	await apps.revoke(connection(1));
	expect(apps.connections.data).toEqual([]);
	expect(apps.report.failure).toBeUndefined();
});

test('waiting actions come in the order of their apps, and are decided once', async () => {
	const late = Promise.withResolvers<AgentTransaction[]>();
	const asked = (id: number, status = 'pending_approval'): AgentTransaction => ({
		id,
		status,
		action_type: 'create_task',
		action_summary: `Task ${id}`,
		requested_at: ago(1)
	});
	const report = new StepReport(Infinity);
	const decideTransaction = vi.fn(async () => ({ status: 'failed' }));
	const waiting = new WaitingActions(report, {
		decideTransaction,
		loadTransactions: async (id) => {
			if (id === 1) return late.promise;
			if (id === 2) throw new ConnectionError();
			return [asked(30), asked(31, 'executed')];
		}
	});
	const ids = () => waiting.shown.map(({ id }) => id);
	const loading = waiting.load([connection(1), connection(2), connection(3)]);
	await vi.waitFor(() => expect(ids()).toEqual([30]));

	const [action] = waiting.shown;
	await Promise.all([waiting.decide(action!, 'approve'), waiting.decide(action!, 'approve')]);
	expect(decideTransaction).toHaveBeenCalledTimes(1);
	expect(report.failure?.message).toBe('Could not apply "Task 30": unknown error');
	late.resolve([asked(10)]);
	await loading;
	expect(ids()).toEqual([10]);
});

test('a configuration that was put away stays away, and only a copy is called one', async () => {
	const answer = Promise.withResolvers<{ config: unknown }>();
	const fetchSetup = vi.fn().mockResolvedValueOnce({ config: { a: 1 } });
	const copy = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
	const setup = new McpSetup(new StepReport(Infinity), fetchSetup, copy);
	await setup.generate();
	await setup.copy();
	expect(copy).toHaveBeenCalledWith('{\n  "a": 1\n}');
	expect(setup).toMatchObject({ copied: false, refused: true });
	await setup.copy();
	expect(setup).toMatchObject({ copied: true, refused: false });

	fetchSetup.mockReturnValue(answer.promise);
	const renewal = setup.generate();
	setup.close();
	answer.resolve({ config: { b: 2 } });
	await renewal;
	expect(setup).toMatchObject({ text: undefined, generating: false, copied: false });
});
