/** Counts by the clock, since a page in the background gets few ticks. */
export class Stopwatch {
	seconds = $state(0);
	#ticker?: ReturnType<typeof setInterval>;

	start(seconds = 0) {
		const begun = Date.now() - seconds * 1000;
		this.stop(seconds);
		this.#ticker = setInterval(() => {
			this.seconds = Math.floor((Date.now() - begun) / 1000);
		}, 1000);
	}

	stop(seconds = this.seconds) {
		clearInterval(this.#ticker);
		this.seconds = Math.max(0, Math.floor(seconds));
	}

	/** "00:07:30" */
	readonly text = $derived(
		[this.seconds / 3600, (this.seconds / 60) % 60, this.seconds % 60]
			.map((part) => String(Math.floor(part)).padStart(2, '0'))
			.join(':')
	);
}
