/**
 * Data that a page loads and reloads: the latest request wins, a late answer touches nothing,
 * and a failed reload keeps what was there.
 */
export class Latest<Data, Args extends unknown[] = []> {
	data = $state.raw<Data>();
	loading = $state(false);
	error = $state<unknown>();
	#load: (...args: Args) => Promise<Data>;
	#turn = 0;

	constructor(load: (...args: Args) => Promise<Data>, initial?: Data) {
		this.#load = load;
		this.data = initial;
	}

	/** Answers whether this request was the latest and succeeded. */
	async load(...args: Args): Promise<boolean> {
		const turn = ++this.#turn;
		this.loading = true;
		this.error = undefined;
		try {
			const data = await this.#load(...args);
			if (turn !== this.#turn) return false;
			this.data = data;
			return true;
		} catch (error) {
			if (turn === this.#turn) this.error = error;
			return false;
		} finally {
			if (turn === this.#turn) this.loading = false;
		}
	}

	/** Drops the request under way, and with `data` replaces what is shown. */
	cancel(data = this.data) {
		this.#turn++;
		this.loading = false;
		this.error = undefined;
		this.data = data;
	}
}
