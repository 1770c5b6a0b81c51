import { SvelteSet } from 'svelte/reactivity';
import { ConnectionError } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';

/** A list of the backend's whose records are changed one by one. */
export class Records<Item extends { id: number }> extends OptimisticList<Item> {
	readonly #latest: Latest<Item[]>;
	/** Whose change is under way */
	readonly busy = new SvelteSet<number>();

	constructor(fetch: () => Promise<Item[]>) {
		super();
		this.#latest = new Latest(fetch);
	}

	/** Missing until the list has come */
	get data() {
		return this.#latest.data && this.shown;
	}
	get error() {
		return this.#latest.error;
	}

	read = () =>
		this.load(async () => {
			if (await this.#latest.load()) this.saved = this.#latest.data!;
		});

	/** Takes a list that came in another way, and is newer than any on its way. */
	take(records: Item[]) {
		this.#latest.cancel(records);
		this.saved = records;
	}

	/** Shows a change at once and then what the backend answers; each record has one at a time. */
	async change(id: number, change: Partial<Item>, save: () => Promise<Partial<Item>>) {
		if (this.busy.has(id)) return;
		this.busy.add(id);
		try {
			this.apply([id], await this.edit(id, change, save));
		} catch (failure) {
			// It may have been made all the same
			if (failure instanceof ConnectionError) void this.read();
			throw failure;
		} finally {
			this.busy.delete(id);
		}
	}
}
