type Failure = { message: string; retry: () => void };

/** What became of the latest step that somebody took on a page. */
export class StepReport {
	#status = $state('');
	#failure = $state.raw<Failure>();
	#displayMs: number;
	#timer?: ReturnType<typeof setTimeout>;

	constructor(displayMs: number) {
		this.#displayMs = displayMs;
	}

	/** The latest success; it goes by itself */
	get status() {
		return this.#status;
	}

	/** The latest failure; it stays until something succeeds */
	get failure() {
		return this.#failure;
	}

	succeed(status: string) {
		this.clear();
		this.#status = status;
		this.#timer = setTimeout(() => (this.#status = ''), this.#displayMs);
	}

	fail(message: string, retry: () => void) {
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
