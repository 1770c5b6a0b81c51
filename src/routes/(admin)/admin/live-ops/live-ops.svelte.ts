import { fetchLiveOps } from '#lib/admin/live-ops.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { messageOf } from '#lib/message-of.ts';
import { poll } from '#lib/poll.ts';

export const LIVE_OPS_REFRESH_MS = 3000;

/** The latest snapshot, which renews itself while the page is live. */
export class LiveOps {
	live = $state(true);
	/** When the last snapshot came */
	updated = $state('');
	/** Why there is no newer one; it stands until there is */
	error = $state('');
	readonly #snapshot;
	#stop = () => {};
	#turn = 0;

	constructor(request = fetchLiveOps) {
		this.#snapshot = new Latest(request);
	}

	get snapshot() {
		return this.#snapshot.data;
	}

	load = async () => {
		const isNew = await this.#snapshot.load();
		const { error } = this.#snapshot;
		if (isNew) this.updated = new Date().toLocaleTimeString();
		if (isNew) this.error = '';
		else if (error) this.error = messageOf(error, 'Failed to load live-ops snapshot');
	};

	async follow() {
		this.leave();
		const turn = this.#turn;
		await this.load();
		// Paused meanwhile, or the page has gone
		if (turn === this.#turn) this.#stop = poll(this.load, LIVE_OPS_REFRESH_MS);
	}

	leave = () => {
		this.#turn++;
		this.#stop();
	};

	toggleLive = () => {
		this.live = !this.live;
		if (this.live) void this.follow();
		else this.leave();
	};
}
