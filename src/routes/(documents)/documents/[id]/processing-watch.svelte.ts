const TICK_MS = 3000;
const MOST_TICKS = 60;

type State = 'off' | 'on' | 'given up';

/** Asks again and again for something that takes the backend a while, without waiting for answers. */
export class ProcessingWatch<Answer> {
	#state = $state<State>('off');
	#timer?: ReturnType<typeof setInterval>;
	readonly #ask: () => Promise<Answer>;
	readonly #take: (answer: Answer) => void;

	/** `take` gets each answer that comes in time, and stops the watch when it is the awaited one. */
	constructor(ask: () => Promise<Answer>, take: (answer: Answer) => void) {
		this.#ask = ask;
		this.#take = take;
	}

	get state() {
		return this.#state;
	}

	start() {
		let ticks = 0;
		this.#state = 'on';
		this.#timer = setInterval(() => {
			if (++ticks < MOST_TICKS) void this.#tick();
			else this.#end('given up');
		}, TICK_MS);
	}

	stop() {
		this.#end('off');
	}

	#end(state: State) {
		clearInterval(this.#timer);
		this.#state = state;
	}

	async #tick() {
		// The next tick asks again
		const answer = await this.#ask().catch(() => undefined);
		if (answer && this.#state === 'on') this.#take(answer);
	}
}
