import { authStore } from '../auth/auth-state.svelte.ts';
import type { Call } from './call.ts';
import { CallWatch } from './call-watch.ts';
import { claimCall, releaseCall } from './other-tabs.ts';

declare global {
	interface Window {
		/** A call is up, ringing included: the page must not be reloaded by itself */
		__qlCallActive?: boolean;
		/** When it came up, in milliseconds; 0 afterwards */
		__qlCallActiveSince?: number;
	}
}

/**
 * The call that this page has, ringing included. Whatever the user or the backend does last wins:
 * each such step begins a new turn, and what an older turn still waits for changes nothing any more.
 */
export class CurrentCall {
	/** What the user reads of the trouble with it, also when it is over */
	error = $state<string | null>(null);
	#record = $state.raw<Call | null>(null);
	readonly watch: CallWatch;
	#token: string | null = null;
	#turn = 0;
	/** Requests under way that bring a call here */
	#asking = 0;

	constructor(watch: ConstructorParameters<typeof CallWatch>[0]) {
		this.watch = new CallWatch(watch);
	}

	get record() {
		return this.#record;
	}
	get isRinging() {
		return this.#record?.status === 'ringing' && !this.#record.is_caller;
	}
	get isAsking() {
		return this.#asking > 0;
	}
	/** A call is up, or about to be */
	get isOccupied() {
		return !!this.#record || this.isAsking;
	}
	/** Of the call's user, who may have signed out in another tab when it ends */
	get token() {
		return this.#token;
	}

	/** Begins a step, and answers later whether it is still the last. */
	begin(): () => boolean {
		this.#turn++;
		return this.watchTurn();
	}

	/** Answers later whether no step has begun since. */
	watchTurn(): () => boolean {
		const turn = this.#turn;
		return () => turn === this.#turn;
	}

	/** Runs what brings a call here, unless another tab has one. */
	async bring<Result>(request: () => Promise<Result>): Promise<Result> {
		this.#asking++;
		try {
			if (!(await claimCall())) throw new Error('You are on a call in another tab.');
			return await request();
		} finally {
			this.#asking--;
			this.#settleClaim();
		}
	}

	take(call: Call) {
		this.update(call);
		this.watch.start(call.id);
	}

	drop() {
		this.begin();
		this.watch.stop();
		this.update(null);
	}

	update(call: Call | null) {
		const was = !!this.#record;
		this.#record = call;
		if (call) this.#token = authStore.token;
		this.#settleClaim();
		if (was === !!call) return;
		window.__qlCallActive = !!call;
		window.__qlCallActiveSince = call ? Date.now() : 0;
		if (!call) window.dispatchEvent(new CustomEvent('ql-call-ended'));
	}

	/** Every tab may ring; once one calls or has a call, the others keep still. */
	#settleClaim() {
		if (this.isAsking || (this.#record && !this.isRinging)) void claimCall();
		else releaseCall();
	}
}
