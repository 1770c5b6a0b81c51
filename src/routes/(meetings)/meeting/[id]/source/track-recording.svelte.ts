import { apiClient } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import type { TrackManifest } from '#lib/meetings/track-manifest.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';

const REFRESH_PAUSE_MS = 30_000;

/** What a meeting that was recorded in separate tracks consists of. */
export class TrackRecording {
	#manifest = $state.raw<TrackManifest>();
	#hasFailed = $state(false);
	/** Undefined while it is on its way */
	readonly manifest = $derived(this.#manifest);
	readonly isUsable = $derived.by(() => {
		if (this.#manifest) return this.#manifest.tracks.length > 0;
		return this.#meeting.record.media?.has_tracks === true && !this.#hasFailed;
	});

	#meeting: OpenMeeting;
	#get: typeof apiClient.get;
	#hasBegun = false;
	#refreshed = -Infinity;

	constructor(meeting: OpenMeeting, get: typeof apiClient.get = apiClient.get) {
		this.#meeting = meeting;
		this.#get = get;
	}

	/** Once is enough; without it the single recording is played. */
	load = async (): Promise<void> => {
		if (this.#hasBegun || this.#meeting.record.media?.has_tracks !== true) return;
		this.#hasBegun = true;
		try {
			await this.#fetch();
		} catch (error) {
			console.error('Multi-track manifest unavailable; using the single-file player:', error);
		}
		this.#hasFailed = !this.#manifest;
	};

	/** For tracks that fail, whose addresses may have expired. */
	refresh = async (): Promise<void> => {
		const now = Date.now();
		if (!this.#manifest || now - this.#refreshed < REFRESH_PAUSE_MS) return;
		this.#refreshed = now;
		try {
			await this.#fetch();
		} catch (error) {
			console.error('Unable to refresh the multi-track manifest:', error);
		}
	};

	async #fetch() {
		const manifest = await this.#get<TrackManifest>(
			path`/api/v1/meetings/${this.#meeting.id}/tracks`
		);
		if (manifest?.has_tracks !== true) return;
		const { tracks, participants } = manifest;
		this.#manifest = { ...manifest, tracks: tracks ?? [], participants: participants ?? [] };
	}
}
