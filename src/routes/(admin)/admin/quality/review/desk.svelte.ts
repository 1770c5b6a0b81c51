import {
	qualityReviewApi,
	type QualityReview,
	type QualityReviewSegment
} from '#lib/admin/quality-review.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { messageOf } from '#lib/message-of.ts';
import { isRemoved } from './corrections.ts';
import { Cursor } from './cursor.svelte.ts';
import { OpenReview, type TypedCorrections } from './open-review.svelte.ts';
import { ReviewPlayer } from './player.svelte.ts';
import type { ReviewApi } from './review-draft.svelte.ts';

type Id = string | number;

const OPENING_FAILED = 'Could not open this review';
const PLAYBACK_FAILED = 'Playback authorization could not be refreshed. Try again.';

/** Where one review lies open at a time. */
export class ReviewDesk {
	review = $state.raw<OpenReview>();
	player = $state.raw<ReviewPlayer>();
	cursor = $state.raw<Cursor>();
	/** Whether the original words stand beside the corrected ones */
	comparing = $state(false);
	/** The reviewer lost the right to what was open */
	hasEnded = $state(false);
	error = $state('');
	readonly #opening: Latest<QualityReview, [Id]>;
	/** Each has only one, whose corrections may be on their way when it is opened again */
	readonly #reviews = new Map<Id, OpenReview>();
	readonly #typed: TypedCorrections;
	readonly #onstatus: () => void;
	readonly #api: ReviewApi;

	constructor(typed: TypedCorrections, onstatus: () => void, api: ReviewApi = qualityReviewApi) {
		this.#typed = typed;
		this.#onstatus = onstatus;
		this.#api = api;
		this.#opening = new Latest((id) => api.detail(id));
	}

	get isOpening() {
		return this.#opening.loading;
	}

	/** Removed words show while they are compared, or written anew. */
	readonly rows: QualityReviewSegment[] = $derived.by(() => {
		const { review, comparing } = this;
		const { segments = [] } = review?.record ?? {};
		return segments.filter(
			(segment) => comparing || !isRemoved(segment) || review!.editing === segment.row_id
		);
	});

	open = async (id: Id): Promise<void> => {
		this.error = '';
		const hasCome = await this.#opening.load(id);
		const { data, error } = this.#opening;
		if (hasCome) this.#show(id, data!);
		else if (error instanceof ApiError && error.status === 403) this.#end(id, error);
		else if (error) this.error = messageOf(error, OPENING_FAILED);
	};

	edit(segment: QualityReviewSegment | undefined) {
		if (!segment || !this.review?.canEdit) return;
		this.cursor!.mark(segment.row_id);
		this.review.edit(segment);
	}

	editActive = () => this.edit(this.rows.find(({ row_id }) => row_id === this.cursor?.active));

	/** Saves the correction and goes on with the next segment. */
	save = async (): Promise<void> => {
		const { review, cursor } = this;
		if (await review?.saveEdit()) cursor!.step(1);
	};

	#show(id: Id, record: QualityReview) {
		this.hasEnded = false;
		if (this.review?.id === id) {
			this.review.take(record);
			this.cursor!.reset();
			return;
		}
		this.review?.leave();
		const review = this.#reviews.get(id) ?? this.#newReview(id, record);
		review.take(record);
		const player = new ReviewPlayer(
			async () => (await review.read()).media,
			(retry) =>
				review.fail(PLAYBACK_FAILED, () => {
					review.saving.reset();
					retry();
				})
		);
		player.rate = this.player?.rate ?? 1;
		this.review = review;
		this.player = player;
		this.cursor = new Cursor(() => this.rows, player);
	}

	#newReview(id: Id, record: QualityReview) {
		const review = new OpenReview(
			id,
			record,
			{
				typed: this.#typed,
				onend: (error) => this.#end(id, error),
				onstatus: this.#onstatus
			},
			this.#api
		);
		this.#reviews.set(id, review);
		return review;
	}

	#end(id: Id, error: ApiError) {
		this.#reviews.delete(id);
		for (const key of Object.keys(this.#typed))
			if (key.startsWith(`${id}/`)) delete this.#typed[key];
		// Whoever works on another meeting goes on
		if (this.review && this.review.id !== id) {
			this.error = messageOf(error, OPENING_FAILED);
			return;
		}
		this.review = this.player = this.cursor = undefined;
		this.hasEnded = true;
	}
}
