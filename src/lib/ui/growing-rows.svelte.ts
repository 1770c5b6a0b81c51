/** A list of thousands opens at once: the rest is drawn well before anybody gets there. */
export class GrowingRows {
	#count: number;
	readonly #step: number;

	/**
	 * `list` names what is listed, such as its filter: another list begins short again, or all that
	 * somebody has scrolled through would be drawn at once.
	 */
	constructor(step: number, list: () => string | number = () => '') {
		this.#step = step;
		const name = $derived(list());
		this.#count = $derived.by(() => {
			void name;
			return step;
		});
	}

	/** How many rows to draw */
	get count() {
		return this.#count;
	}

	/** For an element behind the last row. */
	growWhenNear = (end: HTMLElement) => {
		const reached = this.#count;
		const observer = new IntersectionObserver(
			(entries) => {
				// A busy browser tells several at once, the latest last
				if (entries.at(-1)!.isIntersecting) this.#count = reached + this.#step;
			},
			{ rootMargin: '2000px' }
		);
		observer.observe(end);
		return () => observer.disconnect();
	};
}
