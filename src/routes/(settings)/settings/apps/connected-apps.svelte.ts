import { SvelteSet } from 'svelte/reactivity';
import { messageOf } from '#lib/api/refusal.ts';
import { StepReport } from '#lib/ui/step-report.svelte.ts';
import { Records } from '../connecting/records.svelte.ts';
import type { AgentAction, AgentConnection } from './connection.ts';
import {
	loadAgentConnections,
	loadAvailableActions,
	revokeConnection,
	setAllowedActions
} from './requests.ts';
import { WaitingActions } from './waiting-actions.svelte.ts';

const connectionRequests = {
	loadAgentConnections,
	loadAvailableActions,
	revokeConnection,
	setAllowedActions
};

/** The agents and outside apps that act on the user's account. */
export class ConnectedApps {
	/** What the latest step failed with; successes show in the lists */
	readonly report = new StepReport(Infinity);
	readonly waiting: WaitingActions;
	readonly connections: Records<AgentConnection>;
	/** What can be permitted */
	offered = $state.raw<AgentAction[]>([]);
	readonly revoking = new SvelteSet<number>();
	readonly #requests: typeof connectionRequests;

	constructor(requests = connectionRequests, waiting?: WaitingActions) {
		this.#requests = requests;
		this.waiting = waiting ?? new WaitingActions(this.report);
		this.connections = new Records(async () => {
			const all = await requests.loadAgentConnections();
			return all.filter(({ status }) => status !== 'revoked');
		});
	}

	load = async () => {
		this.report.clear();
		void this.#requests.loadAvailableActions().then((actions) => (this.offered = actions));
		await this.connections.read();
		await this.waiting.load(this.connections.data ?? []);
	};

	async togglePermission({ id, allowed_actions }: AgentConnection, action: string) {
		// Its list is out of date until then
		if (this.connections.busy.has(id)) return;
		const allowed = allowed_actions.includes(action)
			? allowed_actions.filter((other) => other !== action)
			: [...allowed_actions, action];
		await this.#step('Failed to update permissions', () =>
			this.connections.change(id, { allowed_actions: allowed }, () =>
				this.#requests.setAllowedActions(id, allowed)
			)
		);
	}

	/** Answers whether the app has lost its access. */
	async revoke({ id }: AgentConnection): Promise<boolean> {
		if (this.revoking.has(id)) return false;
		this.revoking.add(id);
		const revoked = await this.#step('Failed to revoke', () => this.#requests.revokeConnection(id));
		if (revoked) this.connections.apply([id], null);
		this.revoking.delete(id);
		return revoked;
	}

	async #step(failed: string, request: () => Promise<unknown>): Promise<boolean> {
		this.report.clear();
		try {
			await request();
			return true;
		} catch (error) {
			this.report.fail(`${failed}: ${messageOf(error, 'Something went wrong.')}`);
			return false;
		}
	}
}
