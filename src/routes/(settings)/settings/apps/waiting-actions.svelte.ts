import { SvelteMap, SvelteSet } from 'svelte/reactivity';
import { decideTransaction } from '#lib/agents/transactions.ts';
import { messageOf } from '#lib/api/refusal.ts';
import type { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import { otherwise } from '../connecting/requests.ts';
import type { AgentConnection, WaitingAction } from './connection.ts';
import { loadTransactions } from './requests.ts';

const waitingRequests = { loadTransactions, decideTransaction };

/** What agents have drafted, until the user decides. */
export class WaitingActions {
	/** Of each connection, in the order of the connections */
	readonly #found = new SvelteMap<number, WaitingAction[]>();
	readonly #decided = new SvelteSet<number>();
	readonly deciding = new SvelteSet<number>();
	readonly shown = $derived(
		[...this.#found.values()].flat().filter(({ id }) => !this.#decided.has(id))
	);
	readonly #report: StepReport;
	readonly #requests: typeof waitingRequests;

	constructor(report: StepReport, requests = waitingRequests) {
		this.#report = report;
		this.#requests = requests;
	}

	/** Each connection's show as they come; one that says nothing has none. */
	async load(connections: AgentConnection[]) {
		for (const { id } of connections) this.#found.set(id, this.#found.get(id) ?? []);
		await Promise.allSettled(
			connections.map(async ({ id, agent_name }) => {
				const transactions = await this.#requests.loadTransactions(id);
				const waiting = transactions.filter(({ status }) => status === 'pending_approval');
				this.#found.set(
					id,
					waiting.map((action) => ({ ...action, connectionId: id, connectionName: agent_name }))
				);
			})
		);
	}

	async decide({ id, action_summary }: WaitingAction, decision: 'approve' | 'reject') {
		if (this.deciding.has(id)) return;
		this.deciding.add(id);
		this.#report.clear();
		const failed = `Failed to ${decision}`;
		try {
			const { status, error_message } = await this.#requests.decideTransaction(
				id,
				decision,
				otherwise(failed)
			);
			this.#decided.add(id);
			if (status === 'failed')
				this.#report.fail(
					`Could not apply "${action_summary}": ${error_message || 'unknown error'}`
				);
		} catch (error) {
			this.#report.fail(`${failed}: ${messageOf(error, failed)}`);
		} finally {
			this.deciding.delete(id);
		}
	}
}
