import { untrack } from 'svelte';
import type { TrackManifest } from '#lib/meetings/track-manifest.ts';
import { isLive, stageAt, videosFor, type Layout, type Stage, type TrackId } from './stage.ts';

type Played = {
	readonly manifest?: TrackManifest;
	readonly position: number;
	/** Tracks that can't be played */
	readonly dropped: ReadonlySet<TrackId>;
};

/** Who and what is shown, as the meeting or the person before the screen has it. */
export class StageView {
	/** None follows the meeting */
	chosenLayout = $state<Layout>();
	#focusedIdentity = $state<string>();

	/** As one text, so that what is shown changes with a track and not with each moment */
	readonly #liveIds = $derived.by(() => {
		const live = this.#played.manifest?.tracks.filter((track) =>
			isLive(track, this.#played.position)
		);
		return live?.map(({ id }) => id).join();
	});
	readonly #stage: Stage = $derived.by(() => {
		void this.#liveIds;
		const { manifest, dropped } = this.#played;
		const position = untrack(() => this.#played.position);
		return manifest ? stageAt(manifest, position, dropped) : { tiles: [] };
	});
	readonly screen = $derived(this.#stage.screen);
	readonly tiles = $derived(this.#stage.tiles);
	readonly focused = $derived(
		this.tiles.find(({ participant }) => participant.identity === this.#focusedIdentity) ??
			this.tiles[0]
	);
	readonly layout = $derived(this.chosenLayout ?? (this.screen ? 'screenshare' : 'grid'));
	/** The videos that are played at all */
	readonly decoded = $derived(videosFor(this.layout, this));

	#played: Played;

	constructor(played: Played) {
		this.#played = played;
	}

	focus(identity: string) {
		this.#focusedIdentity = identity;
		this.chosenLayout = 'focus';
	}
}
