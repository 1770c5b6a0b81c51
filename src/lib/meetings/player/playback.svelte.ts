export type SeekRequest = { seconds: number; play: boolean };

/** Where a recording plays, and where it is asked to go. */
export class Playback {
	/** In seconds; also where a player that takes over begins */
	position = $state(0);
	#request = $state.raw<SeekRequest>();
	#showPlayer: () => void;

	constructor(showPlayer: () => void) {
		this.#showPlayer = showPlayer;
	}

	/** Plays from there. */
	seekTo = (seconds: number) => this.#seek({ seconds, play: true });

	/** The moment that the page's address names, such as "95.7". Playing is left to the person. */
	startAt(text: string | null) {
		const seconds = Math.floor(Number(text));
		if (Number.isFinite(seconds) && seconds > 0) this.#seek({ seconds, play: false });
	}

	/** What nobody has done yet; the shown player takes each request once. */
	takeRequest(): SeekRequest | undefined {
		const request = this.#request;
		if (request) this.#request = undefined;
		return request;
	}

	#seek(request: SeekRequest) {
		this.#request = request;
		this.position = request.seconds;
		this.#showPlayer();
	}
}
