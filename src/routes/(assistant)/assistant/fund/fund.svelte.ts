import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { OpportunityFundOverview } from '#lib/assistant/fund.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { FundImport } from './fund-import.svelte.ts';
import * as fundRequests from './requests.ts';

/** This year's fund as one visit of the page knows it; all else about it is said in the chat. */
export class Fund {
	/** Says something in the chat, as if the user had typed it */
	readonly say: (text: string) => unknown;
	readonly import: FundImport;
	#latest: Latest<OpportunityFundOverview | null>;

	constructor(say: Fund['say'], requests = fundRequests) {
		this.say = say;
		this.import = new FundImport(requests);
		this.#latest = new Latest(() => requests.fetchCurrentFund());
	}

	/** Null when there is none, undefined while nobody knows. */
	get overview() {
		return this.#latest.data;
	}
	get loading() {
		return this.#latest.loading;
	}

	/** What was there stays when it can't be read anew. */
	load = async () => {
		await this.#latest.load();
		const { error } = this.#latest;
		if (error) console.warn('[OpportunityFund] Could not load summary', error);
	};

	importTransactions = async () => {
		if (!this.overview) return;
		const { userId } = authStore;
		const count = await this.import.carryOut(this.overview);
		if (!count || userId !== authStore.userId) return;
		void this.load();
		const noun = count === 1 ? 'transaction' : 'transactions';
		await this.say(
			`I imported ${count} opportunity fund ${noun}. Reconcile them quietly and ask me only about uncertain matches.`
		);
	};
}
