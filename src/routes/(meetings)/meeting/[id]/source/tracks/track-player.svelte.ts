import { isPlaylist, toApiUrl } from '#lib/meetings/player/addresses.ts';
import type { Playback } from '#lib/meetings/player/playback.svelte.ts';
import { ownRequests } from '#lib/meetings/player/stream-requests.ts';
import { playStream } from '#lib/meetings/player/stream.ts';
import type { MeetingTrack, TrackManifest } from '#lib/meetings/track-manifest.ts';
import { StageView } from './stage-view.svelte.ts';
import { isLive, MARGIN, type TrackId } from './stage.ts';

export const SYNC_MS = 250;
const FAR_OFF = 0.35;
const OFF = 0.08;
const NUDGE = 0.05;
const LONGEST_STALL_MS = 6000;

type Video = {
	track: MeetingTrack;
	element: HTMLVideoElement;
	/** Whether it ever had something to show */
	hasStarted: boolean;
	waitingSince?: number;
};

const HAVE_FUTURE_DATA = 3;
const canGoOn = ({ readyState, ended }: HTMLMediaElement) =>
	readyState >= HAVE_FUTURE_DATA || ended;

/** Keeps the videos of a meeting in step with its mixed sound, or with a timer where that is missing. */
export class TrackPlayer {
	#manifest = $state.raw<TrackManifest>();
	#isPlaying = $state(false);
	#isBuffering = $state(false);
	#dropped = $state.raw<ReadonlySet<TrackId>>(new Set());
	#soundFailed = $state(false);
	#soundLength = $state(0);
	speed = $state(1);
	volume = $state(1);
	muted = $state(false);

	readonly length = $derived(this.#manifest?.total_duration_seconds || this.#soundLength);
	readonly soundUrl = $derived.by(() => {
		const clock = this.#manifest?.clock;
		return clock?.ready && clock.url && !this.#soundFailed ? toApiUrl(clock.url) : null;
	});
	readonly stage = new StageView(this);

	#playback: Playback;
	#onMediaError: () => void;
	#now: () => number;
	#videos = new Map<TrackId, Video>();
	#sound?: HTMLAudioElement;
	#synced?: number;
	#stalledSince?: number;

	constructor(playback: Playback, onMediaError: () => void, now = () => performance.now()) {
		this.#now = now;
		this.#playback = playback;
		this.#onMediaError = onMediaError;
	}

	get position() {
		return this.#playback.position;
	}
	get isPlaying() {
		return this.#isPlaying;
	}
	get isBuffering() {
		return this.#isBuffering;
	}
	get manifest() {
		return this.#manifest;
	}
	/** Tracks that can't be played */
	get dropped() {
		return this.#dropped;
	}

	/** A new one gives whatever failed another chance. */
	take(manifest?: TrackManifest) {
		this.#manifest = manifest;
		this.#dropped = new Set();
		this.#soundFailed = false;
		for (const video of this.#videos.values())
			Object.assign(video, { hasStarted: false, waitingSince: undefined });
	}

	play = () => {
		if (!this.#manifest) return;
		if (this.length && this.position >= this.length - MARGIN) this.seek(0);
		this.#isPlaying = true;
		this.sync();
	};

	pause = () => {
		this.#isPlaying = false;
		this.#isBuffering = false;
		this.#sound?.pause();
		for (const { element } of this.#videos.values()) element.pause();
	};

	togglePlay = () => (this.#isPlaying ? this.pause() : this.play());

	seek = (seconds: number) => {
		const position = Math.max(0, Math.min(seconds, this.length || Infinity));
		this.#playback.position = position;
		this.#stalledSince = undefined;
		if (this.#sound) {
			if (position >= this.#soundEnd()) this.#sound.pause();
			else this.#sound.currentTime = position;
		}
		for (const { element, track } of this.#videos.values()) {
			element.pause();
			element.currentTime = isLive(track, position)
				? Math.max(0, position - track.offset_seconds)
				: 0;
		}
		this.sync();
	};

	setSpeed(speed: number) {
		this.speed = Math.min(2, Math.max(0.25, Math.round(speed * 100) / 100));
	}

	setVolume(volume: number) {
		this.volume = Math.min(1, Math.max(0, Math.round(volume * 100) / 100));
		if (this.volume) this.muted = false;
	}

	toggleMuted = () => {
		this.muted = !this.muted && this.volume > 0;
		if (!this.muted) this.volume ||= 1;
	};

	/** For the element that plays the mixed sound. */
	playSound = (element: HTMLAudioElement) => {
		const url = this.soundUrl!;
		this.#sound = element;
		const stop = isPlaylist(url)
			? playStream(element, url, { requests: ownRequests, onfailure: this.failSound })
			: void (element.src = url);
		return () => {
			stop?.();
			element.pause();
			if (this.#sound === element) this.#sound = undefined;
		};
	};

	placeSound = () => {
		const sound = this.#sound!;
		this.#soundLength = Number.isFinite(sound.duration) ? sound.duration : 0;
		if (this.position) sound.currentTime = this.position;
	};

	failSound = () => {
		this.#soundFailed = true;
		this.#onMediaError();
	};

	/** For the element that shows a track. */
	playVideo = (track: MeetingTrack) => (element: HTMLVideoElement) => {
		const video: Video = { track, element, hasStarted: false };
		this.#videos.set(track.id, video);
		return () => {
			if (this.#videos.get(track.id) === video) this.#videos.delete(track.id);
		};
	};

	drop = ({ id }: MeetingTrack) => {
		if (this.#dropped.has(id)) return;
		this.#dropped = new Set([...this.#dropped, id]);
		this.#onMediaError();
	};

	/** One step, to be taken again and again. */
	sync = () => {
		const now = this.#now();
		const elapsed = (now - (this.#synced ?? now)) / 1000;
		this.#synced = now;
		if (!this.#manifest) return;

		const sound = this.#sound && this.position < this.#soundEnd() ? this.#sound : undefined;
		if (sound?.readyState) this.#playback.position = sound.currentTime;
		else if (!sound && this.#isPlaying && !this.#isBuffering)
			this.#playback.position = Math.min(
				this.position + elapsed * this.speed,
				this.length || Infinity
			);
		const videos = [...this.#videos.values()].filter(({ track }) => !this.#dropped.has(track.id));
		this.#watchStalls(videos, now);

		const advances = this.#isPlaying && !this.#isBuffering;
		if (sound) {
			sound.playbackRate = this.speed;
			if (!advances) sound.pause();
			else if (sound.paused) sound.play().catch(this.#takeRefusal);
		}
		// Sound that waits for data stands still without saying so
		const videosAdvance = advances && (!sound || canGoOn(sound));
		for (const video of videos) this.#steer(video, videosAdvance);
		if (this.#isPlaying && this.length && this.position >= this.length - MARGIN) this.pause();
	};

	/** From there on, the timer goes on alone. */
	#soundEnd() {
		const { duration = NaN, ended = false } = this.#sound ?? {};
		return Number.isFinite(duration) ? duration - MARGIN : ended ? 0 : Infinity;
	}

	/** Browsers let nothing sound before somebody has touched the page. */
	#takeRefusal = (error: unknown) => {
		if (error instanceof DOMException && error.name === 'NotAllowedError') this.pause();
	};

	/** One slow video holds up all of them for a while; then it is left out. */
	#watchStalls(videos: Video[], now: number) {
		const waiting = videos.filter(
			({ track, element }) => isLive(track, this.position) && !canGoOn(element)
		);
		for (const video of videos) {
			if (waiting.includes(video)) continue;
			video.hasStarted ||= canGoOn(video.element);
			video.waitingSince = undefined;
		}
		for (const video of waiting) {
			if (video.hasStarted) continue;
			video.waitingSince = this.#isPlaying ? (video.waitingSince ?? now) : undefined;
			if (now - (video.waitingSince ?? now) > LONGEST_STALL_MS) this.drop(video.track);
		}
		if (!this.#isPlaying || !waiting.some(({ hasStarted }) => hasStarted))
			this.#stalledSince = undefined;
		else if (now - (this.#stalledSince ??= now) > LONGEST_STALL_MS) {
			for (const { track } of waiting) this.drop(track);
			this.#stalledSince = undefined;
		}
		this.#isBuffering = this.#stalledSince !== undefined;
	}

	#steer({ track, element }: Video, advances: boolean) {
		const offset = this.position - track.offset_seconds;
		if (!isLive(track, this.position)) {
			element.pause();
			if (offset < 0 && element.currentTime > 0.01) element.currentTime = 0;
			return;
		}
		// A recording may end a moment before its track does
		const target = Math.max(0, Math.min(offset, element.duration || Infinity));
		const drift = element.currentTime - target;
		if (Math.abs(drift) > FAR_OFF) element.currentTime = target;
		const isNudged = Math.abs(drift) > OFF && Math.abs(drift) <= FAR_OFF;
		element.playbackRate = this.speed * (isNudged ? 1 - Math.sign(drift) * NUDGE : 1);
		if (!advances) element.pause();
		else if (element.paused && !element.ended) element.play().catch(() => {});
	}
}
