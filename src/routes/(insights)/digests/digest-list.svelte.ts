/*
 * Keeps the list of digests with the messages around it, and asks the backend for a new digest.
 * `generate` ends in `load` when there is something new to show, so both write to the same
 * `error`.
 */
import { messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type { Digest } from './digest.ts';
import * as digestRequests from './requests.ts';

/** Somebody's digests, and the making of this week's. */
export class DigestList {
	generating = $state(false);
	error = $state('');
	notice = $state('');
	#list: Latest<Digest[]>;
	#requests: typeof digestRequests;

	constructor(requests = digestRequests) {
		this.#requests = requests;
		this.#list = new Latest(requests.fetchDigests);
	}

	/** Nothing until a list has come */
	get digests() {
		return this.#list.data;
	}

	get loading() {
		return this.#list.loading;
	}

	load = async () => {
		this.error = '';
		await this.#list.load();
		const { error } = this.#list;
		if (error) this.error = messageOf(error, 'Could not load your digests.');
	};

	generate = async () => {
		// A second call while one is under way does nothing.
		if (this.generating) return;
		this.generating = true;
		this.error = this.notice = '';
		try {
			const { status } = await this.#requests.generateDigest();
			if (status === 'skipped') this.notice = 'Nothing to summarise. No activity this week.';
			// Also loads when no list has come yet. `load` clears only the error, so the notice
			// about a skipped digest stays.
			if (status === 'generated' || !this.digests) await this.load();
		} catch (failure) {
			this.error = messageOf(failure, 'Could not generate a digest.');
		} finally {
			this.generating = false;
		}
	};
}
