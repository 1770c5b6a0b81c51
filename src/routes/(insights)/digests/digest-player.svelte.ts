import { apiUrl } from '#lib/api/addresses.ts';
import type { Digest } from './digest.ts';

export const PLAYBACK_SPEEDS = [1, 1.25, 1.5, 2];

const SEEK_SECONDS = 5;
/** Sound that hasn't begun to arrive by then won't */
const SILENCE_MS = 20_000;

/** Plays one digest at a time. */
export class DigestPlayer {
	current = $state.raw<Digest>();
	playing = $state(false);
	failed = $state(false);
	/** In seconds; 0 until it is known */
	duration = $state(0);
	position = $state(0);
	speed = $state(PLAYBACK_SPEEDS[0]!);
	/** In percent */
	readonly progress = $derived(this.duration > 0 ? (100 * this.position) / this.duration : 0);
	#sound?: HTMLAudioElement;
	#listening?: AbortController;
	#createSound: (address: string) => HTMLAudioElement;

	constructor(createSound = (address: string) => new Audio(address)) {
		this.#createSound = createSound;
	}

	isPlaying = ({ filename }: Digest) => this.playing && this.isCurrent(filename);

	isCurrent = (filename: string) => this.current?.filename === filename;

	/** Pauses the digest that plays; any other begins from its start. */
	toggle = (digest: Digest) => {
		if (this.isPlaying(digest)) this.#sound!.pause();
		else this.#play(digest);
	};

	cycleSpeed = () => {
		const next = PLAYBACK_SPEEDS.indexOf(this.speed) + 1;
		this.speed = PLAYBACK_SPEEDS[next % PLAYBACK_SPEEDS.length]!;
		if (this.#sound) this.#sound.playbackRate = this.speed;
	};

	/** To a place between 0, the start, and 1, the end */
	seekTo = (fraction: number) => {
		if (!this.#sound || !this.duration) return;
		this.position = Math.min(1, Math.max(0, fraction)) * this.duration;
		this.#sound.currentTime = this.position;
	};

	/** Answers whether the key means something here. */
	seekByKey = (key: string): boolean => {
		const { position, duration } = this;
		const back = (position - SEEK_SECONDS) / duration;
		const ahead = (position + SEEK_SECONDS) / duration;
		const places = new Map([
			['ArrowLeft', back],
			['ArrowDown', back],
			['ArrowRight', ahead],
			['ArrowUp', ahead],
			['Home', 0],
			['End', 1]
		]);
		const place = places.get(key);
		if (!duration || place === undefined) return false;
		this.seekTo(place);
		return true;
	};

	stop = () => {
		this.#listening?.abort();
		this.#sound?.pause();
		this.playing = false;
	};

	#play(digest: Digest) {
		this.stop();
		const sound = this.#createSound(apiUrl(digest.url));
		this.#sound = sound;
		this.current = digest;
		this.duration = this.position = 0;
		this.failed = false;
		this.playing = true;
		this.#follow(sound);
		sound.playbackRate = this.speed;
		sound.play().catch(() => {
			// Also cut off by a pause, which is no failure
			if (this.#sound === sound && this.playing) this.#fail();
		});
	}

	/** The sound knows best: a headset or a call may pause it, and let it go on. */
	#follow(sound: HTMLAudioElement) {
		this.#listening = new AbortController();
		const { signal } = this.#listening;
		const on = (event: string, follow: () => void) =>
			sound.addEventListener(event, follow, { signal });
		const silence = setTimeout(() => this.#fail(), SILENCE_MS);
		signal.addEventListener('abort', () => clearTimeout(silence));

		on('loadedmetadata', () => {
			clearTimeout(silence);
			this.duration = Number.isFinite(sound.duration) ? sound.duration : 0;
		});
		on('timeupdate', () => (this.position = sound.currentTime));
		on('play', () => (this.playing = true));
		on('pause', () => {
			// Nobody waits for it any more
			clearTimeout(silence);
			this.playing = false;
		});
		on('ended', () => {
			this.playing = false;
			this.position = this.duration;
		});
		on('error', () => this.#fail());
	}

	#fail() {
		this.stop();
		this.failed = true;
	}
}
