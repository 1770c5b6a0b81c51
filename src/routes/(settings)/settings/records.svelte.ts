import { SvelteSet } from 'svelte/reactivity';
import { Latest } from '#lib/latest.svelte.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';
import { answerOrOutcome } from './lost-answer.ts';

/** A list of the backend's whose records are changed one by one. */
export class Records<Item extends { id: string | number }> extends OptimisticList<Item> {
	readonly #latest: Latest<Item[]>;
	/** Whose change is under way */
	readonly busy = new SvelteSet<Item['id']>();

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
	async change(id: Item['id'], change: Partial<Item>, save: () => Promise<Partial<Item>>) {
		if (this.busy.has(id)) return;
		this.busy.add(id);
		try {
			const answer = answerOrOutcome(this.edit(id, change, save), async () => {
				const record = await this.#readAnew(id);
				return record && isSame({ ...record, ...change }, record) ? change : undefined;
			});
			this.apply([id], await answer);
		} finally {
			this.busy.delete(id);
		}
	}

	/** Drops a record once the backend has done so. */
	async drop(id: Item['id'], erase: () => Promise<true>) {
		await answerOrOutcome(erase(), async () => !(await this.#readAnew(id)) || undefined);
		this.apply([id], null);
	}

	async #readAnew(id: Item['id']): Promise<Item | undefined> {
		await this.read();
		// The failed change is what there is to report
		if (this.error) this.#latest.cancel();
		return this.saved.find((record) => record.id === id);
	}
}

const isSame = (a: unknown, b: unknown) => JSON.stringify(a) === JSON.stringify(b);
