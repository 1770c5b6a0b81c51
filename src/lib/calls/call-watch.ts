import type { Call } from './call.ts';

type Options = {
	read: (id: number) => Promise<Call>;
	onNews: (call: Call) => void;
};

/** Follows one call on the backend, which is how the other side's answer and hang-up arrive. */
export class CallWatch {
	#options: Options;
	#turn = 0;
	#timer: ReturnType<typeof setTimeout> | undefined;
	#pollNow: (() => void) | undefined;

	constructor(options: Options) {
		this.#options = options;
	}

	start(id: number, intervalMs = 2000) {
		this.stop();
		const turn = this.#turn;
		let asking = false;
		let again = false;
		const wait = (ms: number) => {
			clearTimeout(this.#timer);
			this.#timer = setTimeout(ask, ms);
		};
		const ask = async () => {
			asking = true;
			again = false;
			const news = await this.#options.read(id).catch(() => undefined);
			asking = false;
			if (turn !== this.#turn) return;
			if (news) this.#options.onNews(news);
			if (turn === this.#turn) wait(again ? 0 : intervalMs);
		};
		this.#pollNow = () => {
			if (asking) again = true;
			else wait(0);
		};
		wait(intervalMs);
	}

	/** Something has happened to the call that the backend knows more about. */
	pollNow = () => this.#pollNow?.();

	stop() {
		this.#turn++;
		clearTimeout(this.#timer);
		this.#pollNow = undefined;
	}
}
