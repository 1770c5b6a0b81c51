import { untrack } from 'svelte';
import type { QualityReview } from '#lib/admin/quality-review.ts';
import { signedRequests } from '#lib/meetings/player/stream-requests.ts';
import { playStream } from '#lib/meetings/player/stream.ts';

type Media = Pick<QualityReview['media'], 'playback_url' | 'mime_type'>;
type Source = { url: string; isPlaylist: boolean };

export const playbackRates = [0.75, 1, 1.25, 1.5];

function sourceOf({ playback_url: url, mime_type }: Media): Source | undefined {
	return url ? { url, isPlaylist: mime_type === 'application/vnd.apple.mpegurl' } : undefined;
}

/** Plays a meeting's sound while its transcript is corrected. */
export class ReviewPlayer {
	/** In seconds */
	position = $state(0);
	/** As long as the sound itself says, or 0 */
	length = $state(0);
	isPlaying = $state(false);
	isReady = $state(false);
	#rate = $state(1);
	#source = $state.raw<Source>();
	#audio?: HTMLAudioElement;
	/** Where the sound goes on once it is there again, and whether by itself */
	#pendingSeek?: number;
	#resumes = false;
	#isRefreshing = false;
	/** A new address was tried since the sound could last be played */
	#hasRefreshed = false;
	readonly #readMedia: () => Promise<Media>;
	readonly #onfailure: (retry: () => void) => void;

	constructor(readMedia: () => Promise<Media>, onfailure: (retry: () => void) => void) {
		this.#readMedia = readMedia;
		this.#onfailure = onfailure;
	}

	/**
	 * Each answer may name the same recording by a newly signed address. The one that plays stays, until
	 * it fails or there is nothing to hear any more.
	 */
	follow(media: Media) {
		const source = sourceOf(media);
		untrack(() => {
			if (!source || !this.#source) this.#source = source;
		});
	}

	get rate() {
		return this.#rate;
	}
	set rate(rate: number) {
		this.#rate = rate;
		// A new source begins at the default
		if (this.#audio) this.#audio.playbackRate = this.#audio.defaultPlaybackRate = rate;
	}

	toggle = () => {
		if (!this.isReady || !this.#audio) return;
		if (this.#audio.paused) this.#play();
		else this.#audio.pause();
	};

	seekBy(seconds: number) {
		this.seekTo(Math.min(this.position + seconds, this.length || Infinity));
	}

	seekTo = (seconds: number) => {
		this.position = Math.max(0, seconds);
		if (this.#audio?.readyState) this.#audio.currentTime = this.position;
		else this.#pendingSeek = this.position;
	};

	/** Begins anew with a fresh address, at the same place. */
	refresh = async (): Promise<void> => {
		if (this.#isRefreshing) return;
		this.#isRefreshing = true;
		this.#hasRefreshed = true;
		this.#resumes ||= this.isPlaying;
		try {
			const source = sourceOf(await this.#readMedia());
			this.#pendingSeek = this.position;
			this.#source = source;
		} catch {
			this.#onfailure(this.refresh);
		} finally {
			this.#isRefreshing = false;
		}
	};

	/** For the audio element. */
	attach = (audio: HTMLAudioElement) => {
		const source = this.#source;
		if (!source) return;
		this.#audio = audio;
		audio.defaultPlaybackRate = untrack(() => this.#rate);
		const stop = new AbortController();
		for (const [name, handle] of Object.entries(this.#handlers))
			audio.addEventListener(name, handle, { signal: stop.signal });
		let stopStream = () => {};
		if (source.isPlaylist)
			stopStream = playStream(audio, source.url, {
				requests: signedRequests,
				onfailure: this.#fail
			});
		else audio.src = source.url;
		return () => {
			stop.abort();
			stopStream();
			// An element that has left the page would play on
			audio.removeAttribute('src');
			audio.load();
			this.isReady = this.isPlaying = false;
		};
	};

	#play() {
		// Refused until somebody has touched the page, or cut off by the next source
		this.#audio?.play().catch(() => {});
	}

	#fail = () => {
		if (this.#isRefreshing) return;
		if (!this.#hasRefreshed) return void this.refresh();
		this.#resumes ||= this.isPlaying;
		this.isReady = this.isPlaying = false;
		this.#onfailure(this.refresh);
	};

	#handlers: Record<string, () => void> = {
		timeupdate: () => {
			// While it loads, an element stands at 0
			if (this.#audio!.readyState && this.#pendingSeek === undefined)
				this.position = this.#audio!.currentTime;
		},
		play: () => (this.isPlaying = true),
		pause: () => (this.isPlaying = false),
		loadstart: () => (this.isReady = false),
		waiting: () => (this.isReady = false),
		loadedmetadata: () => {
			const { duration } = this.#audio!;
			this.length = Number.isFinite(duration) ? duration : 0;
			// Before anything plays: what is broken may lie just there
			if (this.#pendingSeek !== undefined) this.#audio!.currentTime = this.#pendingSeek;
			this.#pendingSeek = undefined;
		},
		canplay: () => {
			this.isReady = true;
			this.#hasRefreshed = false;
			if (this.#resumes) this.#play();
			this.#resumes = false;
		},
		playing: () => (this.isReady = true),
		error: () => this.#fail()
	};
}
