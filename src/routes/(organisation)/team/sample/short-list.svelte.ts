/** The first entries of a list, until somebody wants them all. */
export class ShortList<Item> {
	#items: () => Item[];
	#first: number;
	#isExpanded = $state(false);

	constructor(first: number, items: () => Item[]) {
		this.#first = first;
		this.#items = items;
	}

	get total() {
		return this.#items().length;
	}

	get shown() {
		return this.#isExpanded ? this.#items() : this.#items().slice(0, this.#first);
	}

	expand = () => (this.#isExpanded = true);
	collapse = () => (this.#isExpanded = false);

	/** What its `ShowMoreButton` needs */
	get more() {
		return {
			total: this.total,
			shown: this.shown.length,
			onexpand: this.expand,
			oncollapse: this.total > this.#first ? this.collapse : undefined
		};
	}
}
