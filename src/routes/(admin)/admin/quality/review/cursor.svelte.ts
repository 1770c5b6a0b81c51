import type { QualityReviewSegment } from '#lib/admin/quality-review.ts';
import type { RowId } from './corrections.ts';
import type { ReviewPlayer } from './player.svelte.ts';

/** The segment at which somebody works. It doesn't follow the sound; the sound follows it. */
export class Cursor {
	active = $state.raw<RowId | null>(null);
	/** A row that should be brought into view, and may not be drawn yet */
	wanted = $state.raw<RowId | null>(null);
	/** Where the active row stood: it may have been removed since */
	#at = 0;
	readonly #rows: () => QualityReviewSegment[];
	readonly #player: Pick<ReviewPlayer, 'seekTo'>;

	constructor(rows: () => QualityReviewSegment[], player: Pick<ReviewPlayer, 'seekTo'>) {
		this.#rows = rows;
		this.#player = player;
		this.reset();
	}

	reset() {
		this.mark(this.#rows()[0]?.row_id ?? null);
	}

	mark(id: RowId | null) {
		this.active = id;
		this.#at = Math.max(0, this.#indexOf(id));
	}

	playFrom({ row_id, start_time }: QualityReviewSegment) {
		this.mark(row_id);
		this.#player.seekTo(start_time);
	}

	step(by: 1 | -1) {
		const rows = this.#rows();
		const at = this.#indexOf(this.active);
		const isLost = at < 0 && this.active !== null;
		// What followed a removed row has moved up into its place
		const next = isLost ? this.#at + Math.min(by, 0) : at < 0 ? 0 : at + by;
		const row = rows[Math.min(Math.max(next, 0), rows.length - 1)];
		if (!row) return;
		this.playFrom(row);
		this.wanted = row.row_id;
	}

	#indexOf = (id: RowId | null) => this.#rows().findIndex(({ row_id }) => row_id === id);
}
