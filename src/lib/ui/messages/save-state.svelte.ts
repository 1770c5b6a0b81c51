export type SaveState = 'idle' | 'saving' | 'saved' | 'error';

/** How long "saved" shows before it gives way to "idle" */
export const SAVED_DISPLAY_MS = 2500;

class ActionState {
	#state = $state<SaveState>('idle');
	#error = $state<string>();
	#fallBack?: ReturnType<typeof setTimeout>;

	get state() {
		return this.#state;
	}

	get error() {
		return this.#error;
	}

	get busy() {
		return this.#state === 'saving';
	}

	/** The text of the save button */
	label = (idle: string, busy = 'Saving…') => (this.busy ? busy : idle);

	start = () => this.#enter('saving');

	/** "saved" stays for good when it is shown for `Infinity`. */
	succeed = (displayMs = SAVED_DISPLAY_MS) => {
		this.#enter('saved');
		if (displayMs < Infinity) this.#fallBack = setTimeout(() => this.#enter('idle'), displayMs);
	};

	fail = (error: string) => this.#enter('error', error);

	reset = () => this.#enter('idle');

	#enter(state: SaveState, error?: string) {
		clearTimeout(this.#fallBack);
		this.#state = state;
		this.#error = error;
	}
}

/** The progress of one save action, for its button and its `SaveStatus`. */
export const createSaveState = () => new ActionState();
