/**
 * Counts down to a hang-up after a call's media failed to join, and words that countdown for the
 * user. A failed join first asks whether the backend takes reasons and then arms the timer; a new
 * attempt, a success or a reset disarms it. Each disarm raises `#turn`, by which a failed join
 * that is still waiting for its answer sees that it was overtaken.
 */
export const MEDIA_GIVE_UP_REASON = 'media_setup_failed';

const GIVE_UP_MS = 20_000;
const TICK_MS = 500;

export type MediaGiveUpState = {
	mediaFailed: boolean;
	armed: boolean;
	/** 0 when not armed */
	secondsLeft: number;
	/** Whether the backend takes reasons for a hang-up; null before it was asked */
	reasonSupported: boolean | null;
};

type Options = {
	probe: () => Promise<boolean>;
	hangUp: (reason?: string) => Promise<unknown>;
	now?: () => number;
};

/**
 * An answered call without sound helps nobody: after a failed join it is ended when the user neither
 * tries again nor gives up in time.
 */
export class MediaGiveUpController {
	#state = $state.raw<MediaGiveUpState>({
		mediaFailed: false,
		armed: false,
		secondsLeft: 0,
		reasonSupported: null
	});
	#turn = 0;
	#timer: ReturnType<typeof setInterval> | undefined;
	#options: Options;

	constructor(options: Options) {
		this.#options = options;
	}

	get state() {
		return this.#state;
	}

	/**
	 * `mediaFailed` stays set, as a mere attempt has not brought the sound back.
	 */
	attemptStarted = () => this.#disarm();

	attemptSucceeded = () => this.#disarm({ mediaFailed: false });

	reset = () => this.#disarm({ mediaFailed: false });

	mediaJoinFailed = async () => {
		this.#disarm({ mediaFailed: true });
		const turn = this.#turn;
		await this.#askForReasons();
		if (turn === this.#turn) this.#arm();
	};

	giveUp = async () => {
		this.#disarm();
		// An answer from an earlier failure is reused.
		if (this.#state.reasonSupported === null) await this.#askForReasons();
		await this.#hangUp();
	};

	#change(change: Partial<MediaGiveUpState>) {
		// `$state.raw` reacts to assignment only, so the object is replaced, not changed in place.
		this.#state = { ...this.#state, ...change };
	}

	#disarm(change: Partial<MediaGiveUpState> = {}) {
		this.#turn++;
		clearInterval(this.#timer);
		this.#change({ armed: false, secondsLeft: 0, ...change });
	}

	#arm() {
		const { now = Date.now } = this.#options;
		// Seconds are worked out from a fixed deadline, so late ticks don't lengthen the wait.
		// With 7.2 s to go, 8 is shown.
		const deadline = now() + GIVE_UP_MS;
		this.#change({ armed: true, secondsLeft: GIVE_UP_MS / 1000 });
		this.#timer = setInterval(() => {
			const secondsLeft = Math.max(0, Math.ceil((deadline - now()) / 1000));
			// Two ticks fall within a second, and one that shows nothing new causes no update.
			if (secondsLeft !== this.#state.secondsLeft) this.#change({ secondsLeft });
			if (secondsLeft > 0) return;
			// Stops the interval before hanging up, or the next tick would hang up again.
			this.#disarm();
			void this.#hangUp();
		}, TICK_MS);
	}

	async #askForReasons() {
		// A failed probe counts as no support, so the call can still be ended, without a reason.
		this.#change({ reasonSupported: await this.#options.probe().catch(() => false) });
	}

	#hangUp = () =>
		this.#options.hangUp(this.#state.reasonSupported ? MEDIA_GIVE_UP_REASON : undefined);
}

export const createMediaGiveUpController = (options: Options) => new MediaGiveUpController(options);

/** What the user reads about the end that is coming. */
export function giveUpCountdownText(
	reasonSupported: boolean | null,
	secondsLeft: number,
	armed: boolean
): string | null {
	if (reasonSupported === null) return null;
	const theirSide = reasonSupported
		? 'The other person will be told the call failed.'
		: 'The other person will just see the call end.';
	// 0 is reached just before the hang-up and gets its own text.
	if (armed) return secondsLeft ? `Giving up in ${secondsLeft}s. ${theirSide}` : 'Giving up…';
	return reasonSupported
		? null
		: `Sound is not working on this device. Retry, or give up. ${theirSide}`;
}
