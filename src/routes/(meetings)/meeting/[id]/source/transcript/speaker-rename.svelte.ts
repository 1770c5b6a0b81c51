import type { Turn } from './turns.ts';

/** Giving a speaker a name, in the form at one of the turns. */
export class SpeakerRename {
	#turn = $state.raw<Turn>();
	name = $state('');
	#busy = $state(false);
	#error = $state('');
	#save: (speaker: string, name: string) => Promise<void>;

	constructor(save: (speaker: string, name: string) => Promise<void>) {
		this.#save = save;
	}

	get busy() {
		return this.#busy;
	}
	get error() {
		return this.#error;
	}

	/** Also after the transcript was loaded anew. */
	isAt = (turn: Turn) => turn.key === this.#turn?.key;

	open(turn: Turn) {
		if (this.#busy || !turn.rawSpeaker) return;
		this.#turn = turn;
		this.name = turn.speaker;
		this.#error = '';
	}

	cancel = () => {
		if (!this.#busy) this.#turn = undefined;
	};

	submit = async (): Promise<void> => {
		const name = this.name.trim();
		if (!this.#turn || !name || this.#busy) return;
		this.#busy = true;
		this.#error = '';
		try {
			await this.#save(this.#turn.rawSpeaker, name);
			this.#turn = undefined;
		} catch (error) {
			console.error('Error renaming transcript speaker:', error);
			this.#error = 'Could not save speaker name';
		} finally {
			this.#busy = false;
		}
	};
}
