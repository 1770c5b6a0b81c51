import { Latest } from '#lib/latest.svelte.ts';
import type { Decision, DecisionEvent } from './decision.ts';
import * as decisionRequests from './requests.ts';

/** The decisions of one stage, or of all, and what led to the one that was picked. */
export class DecisionBook {
	/** Empty for all of them */
	status = $state('');
	selected = $state.raw<Decision>();
	readonly list: Latest<Decision[], [string]>;
	readonly timeline: Latest<DecisionEvent[], [Decision]>;

	constructor(requests = decisionRequests) {
		this.list = new Latest(requests.fetchDecisions);
		this.timeline = new Latest(requests.fetchTimeline);
	}

	load = async () => {
		// Those of another stage would pass for this one's
		this.list.data = undefined;
		await this.list.load(this.status);
		const { error, data } = this.list;
		if (error) console.error('[DecisionInsights] Failed to load decisions', error);
		else if (data?.[0] && !this.selected) await this.select(data[0]);
	};

	async select(decision: Decision) {
		this.selected = decision;
		this.timeline.data = undefined;
		await this.timeline.load(decision);
		const { error } = this.timeline;
		if (error) console.error('[DecisionInsights] Failed to load timeline', error);
	}

	retryTimeline = () => {
		if (this.selected) void this.select(this.selected);
	};
}
