type Failure = { message: string; retry?: () => void };

/** What became of the latest step that somebody took on a page. */
export class StepReport {
	#status = $state('');
	#failure = $state.raw<Failure>();
	#displayMs: number;
	#timer?: ReturnType<typeof setTimeout>;

	/** `Infinity`: a success stays until the next step. */
	constructor(displayMs: number) {
		this.#displayMs = displayMs;
	}

	/** The latest success */
	get status() {
		return this.#status;
	}

	/** The latest failure; it stays until something succeeds */
	get failure() {
		return this.#failure;
	}

	succeed(status: string, displayMs = this.#displayMs) {
		this.clear();
		this.#status = status;
		if (displayMs < Infinity) this.#timer = setTimeout(() => (this.#status = ''), displayMs);
	}

	fail(message: string, retry?: () => void) {
		this.clear();
		this.#failure = { message, retry };
	}

	clearFailure() {
		this.#failure = undefined;
	}

	clear() {
		clearTimeout(this.#timer);
		this.#status = '';
		this.clearFailure();
	}
}
