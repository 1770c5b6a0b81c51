import { poll } from './poll.ts';

type Options<Answer> = {
	ask: () => Promise<Answer>;
	take: (answer: Answer) => void;
	/** Hears why nobody asks any more: that many questions in a row have failed. */
	onfailure: (error: unknown) => void;
	everyMs: number;
	mostFailures: number;
};

/**
 * Follows work on the backend by asking how it stands. An answer that comes after that to a later
 * question is out of date, and so is one to a question from before a change.
 */
export class StatusWatch<Answer> {
	readonly #options: Options<Answer>;
	#asked = 0;
	#oldest = 0;
	#failures = 0;
	#isOver = false;
	#stopPoll?: () => void;

	constructor(options: Options<Answer>) {
		this.#options = options;
	}

	/** Whether its page has gone. */
	get isOver() {
		return this.#isOver;
	}

	/** Asks now, and from time to time until it is stopped. */
	start() {
		if (this.#isOver || this.#stopPoll) return;
		this.#stopPoll = poll(() => this.#check(), this.#options.everyMs);
		void this.#check();
	}

	/** Answers that are still under way don't count any more. */
	stop() {
		this.#stopPoll?.();
		this.#stopPoll = undefined;
		this.forget();
	}

	/** Stops for good. */
	end() {
		this.stop();
		this.#isOver = true;
	}

	/** After a change, of which answers that are still under way know nothing. */
	forget() {
		this.#oldest = this.#asked + 1;
	}

	/** Asks once; throws when no answer comes. */
	async ask(): Promise<void> {
		await this.#ask(++this.#asked);
	}

	async #ask(turn: number) {
		const answer = await this.#options.ask();
		if (this.#isLate(turn)) return;
		this.#oldest = turn;
		this.#failures = 0;
		this.#options.take(answer);
	}

	async #check() {
		const turn = ++this.#asked;
		try {
			await this.#ask(turn);
		} catch (error) {
			if (this.#isLate(turn) || ++this.#failures < this.#options.mostFailures) return;
			this.stop();
			this.#options.onfailure(error);
		}
	}

	#isLate(turn: number) {
		return this.#isOver || turn < this.#oldest;
	}
}
