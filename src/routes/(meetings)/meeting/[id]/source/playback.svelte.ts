/** Where the recording plays, and where it is asked to go. */
export class Playback {
	/** In seconds; the transcript marks what is said there */
	position = $state(0);
	#seekRequest = $state.raw<{ time: number; nonce: number }>();
	#showPlayer: () => void;

	constructor(showPlayer: () => void) {
		this.#showPlayer = showPlayer;
	}

	/** The latest one; the player that is shown acts once on each nonce. */
	get seekRequest() {
		return this.#seekRequest;
	}

	seekTo = (seconds: number) => {
		this.#seekRequest = { time: seconds, nonce: (this.#seekRequest?.nonce ?? 0) + 1 };
		this.position = seconds;
		this.#showPlayer();
	};

	/** The moment that the page's address names, such as "95.7". */
	startAt(text: string | null) {
		const seconds = Math.floor(Number(text));
		if (Number.isFinite(seconds) && seconds > 0) this.seekTo(seconds);
	}
}
