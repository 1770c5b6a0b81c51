import type { QualityReview, QualityReviewSegment } from '#lib/admin/quality-review.ts';
import { ApiError } from '#lib/api/refusal.ts';
import {
	addedSegment,
	editsOf,
	insertionOf,
	omittedAfter,
	removalOf,
	wordsOf,
	type Correction,
	type RowId
} from './corrections.ts';
import { ReviewDraft, type ReviewApi } from './review-draft.svelte.ts';

/** What was typed and isn't stored yet, by meeting and row */
export type TypedCorrections = Record<string, Correction>;

type Options = {
	typed: TypedCorrections;
	/** The reviewer may not see it any longer. */
	onend: (error: ApiError) => void;
	/** The queue still shows the old one. */
	onstatus: () => void;
};

/**
 * One meeting's review with what a reviewer is changing about it. Whoever opens another meeting
 * meanwhile disturbs nothing here.
 */
export class OpenReview extends ReviewDraft {
	/** Where the editor is open, and where speech is being added */
	editing = $state.raw<RowId | null>(null);
	inserting = $state.raw<RowId | null>(null);
	/** Whose field should get the focus; it may be far away */
	#called = $state<'edit' | 'insertion'>();
	/** What the dialogs ask about */
	removal = $state.raw<QualityReviewSegment | null>(null);
	asksToSubmit = $state(false);
	readonly #typed: TypedCorrections;
	readonly #onstatus: () => void;

	constructor(
		id: string | number,
		record: QualityReview,
		{ typed, onend, onstatus }: Options,
		api?: ReviewApi
	) {
		super(id, record, onend, api);
		this.#typed = typed;
		this.#onstatus = onstatus;
	}

	override take(record: QualityReview) {
		const before = this.record;
		super.take(record);
		this.#keepLostWords(before);
		if (this.record.review.status !== before.review.status) this.#onstatus();
	}

	/** Closes everything; what was typed comes back when its row is edited again. */
	leave() {
		this.leaveEdit();
		this.#leaveInsertion();
		this.removal = null;
		this.asksToSubmit = false;
	}

	editOf = (id: RowId): Correction | undefined => this.#typed[this.#editKey(id)];
	insertionAfter = (id: RowId): Correction | undefined => this.#typed[this.#insertionKey(id)];

	edit({ row_id }: QualityReviewSegment) {
		const segment = this.#segment(row_id);
		if (!this.canEdit || !segment) return;
		if (this.editing !== row_id) this.leaveEdit();
		const words = wordsOf(segment);
		if (!this.#hasOpenEdit(row_id))
			this.#typed[this.#editKey(row_id)] = { before: words, words: { ...words } };
		this.editing = row_id;
		this.#called = 'edit';
	}

	/** The row of the field that should get the focus */
	get called(): RowId | null {
		return this.#called ? this[this.#called === 'edit' ? 'editing' : 'inserting'] : null;
	}

	/** For the text field. */
	takeFocus = (kind: 'edit' | 'insertion') => (field: HTMLElement) => {
		if (this.#called !== kind) return;
		this.#called = undefined;
		field.focus({ preventScroll: true });
		// By itself the focus may end up under what stays at the top
		field.scrollIntoView({ block: 'nearest' });
	};

	leaveEdit = () => {
		const id = this.editing;
		if (id !== null && !this.#hasOpenEdit(id)) delete this.#typed[this.#editKey(id)];
		this.editing = null;
	};

	cancelEdit = () => {
		if (this.editing !== null) delete this.#typed[this.#editKey(this.editing)];
		this.editing = null;
	};

	/** Answers whether the correction is stored and its editor closed. */
	saveEdit = async (id = this.editing): Promise<boolean> => {
		const typed = id === null ? undefined : this.editOf(id);
		if (this.busy || id === null || !typed || !this.#segment(id)) return false;
		const sent = $state.snapshot(typed);
		const steps = editsOf(id, sent);
		const isNeeded = this.isStale || steps.some(({ lacking }) => lacking(this.record));
		if (isNeeded) {
			const saved = await this.during(
				() => this.#bringEdits(id, typed, sent),
				() => this.saveEdit(id)
			);
			if (!saved) return false;
		}
		const wasOpen = this.editing === id;
		if (this.editOf(id) !== typed) {
			// Cancelled meanwhile; a new editor began with the words from before
			if (wasOpen) this.edit(this.#segment(id)!);
			return false;
		}
		// Somebody has typed on
		if (JSON.stringify(typed.words) !== JSON.stringify(sent.words)) return false;
		delete this.#typed[this.#editKey(id)];
		if (wasOpen) this.editing = null;
		return wasOpen;
	};

	insertAfter({ row_id }: QualityReviewSegment) {
		if (!this.canEdit || !this.#segment(row_id)) return;
		if (this.inserting !== row_id) this.#leaveInsertion();
		const words = omittedAfter(this.record, row_id);
		if (!this.#hasOpenInsertion(row_id))
			this.#typed[this.#insertionKey(row_id)] = { before: words, words: { ...words } };
		this.inserting = row_id;
		this.#called = 'insertion';
	}

	cancelInsertion = () => {
		if (this.inserting !== null) delete this.#typed[this.#insertionKey(this.inserting)];
		this.inserting = null;
	};

	saveInsertion = async (id = this.inserting): Promise<void> => {
		const typed = id === null ? undefined : this.insertionAfter(id);
		if (this.busy || id === null || !typed?.words.text.trim()) return;
		const saved = await this.during(
			() =>
				this.bring(insertionOf(id, typed), (operation) => {
					typed.sent = operation;
					return this.apply(operation);
				}),
			() => this.saveInsertion(id)
		);
		// Cancelled meanwhile, and perhaps begun anew
		if (!saved || this.insertionAfter(id) !== typed) return;
		delete this.#typed[this.#insertionKey(id)];
		const wasOpen = this.inserting === id;
		if (wasOpen) this.inserting = null;
		// Somebody has typed on: by now that corrects the new segment
		const added = addedSegment(this.record, typed.sent);
		if (!added) return;
		this.#typed[this.#editKey(added.row_id)] = { before: wordsOf(added), words: typed.words };
		if (!this.#hasOpenEdit(added.row_id)) delete this.#typed[this.#editKey(added.row_id)];
		else if (wasOpen && this.editing === null) this.edit(added);
	};

	/** What the dialog asked about, or the same once more. */
	remove = async (segment = this.removal): Promise<void> => {
		this.removal = null;
		if (this.busy || !segment) return;
		const { row_id } = segment;
		if (this.editing === row_id) this.leaveEdit();
		const removed = await this.during(
			() => this.bring(removalOf(row_id)),
			() => this.remove(segment)
		);
		if (removed) delete this.#typed[this.#editKey(row_id)];
	};

	askToSubmit = () => {
		this.asksToSubmit = !this.#showOpenCorrection();
	};

	submit = async (): Promise<void> => {
		this.asksToSubmit = false;
		if (this.busy || this.#showOpenCorrection()) return;
		await this.during(
			() =>
				this.bring(
					({ review }) => review.can_edit,
					() => this.api.finalize(this.id)
				),
			this.submit,
			{
				saved: 'Submitted for approval',
				failure: 'Could not submit this review for approval.',
				retry: this.submit
			}
		);
	};

	#editKey = (id: RowId) => `${this.id}/${id}`;
	#insertionKey = (id: RowId) => `${this.id}/after/${id}`;

	#segment = (id: RowId) => this.record.segments.find(({ row_id }) => row_id === id);

	#hasOpenEdit(id: RowId): boolean {
		const typed = this.editOf(id);
		return !!typed && editsOf(id, typed).some(({ lacking }) => lacking(this.record));
	}

	#hasOpenInsertion(id: RowId): boolean {
		const typed = this.insertionAfter(id);
		return !!typed && !!insertionOf(id, typed)(this.record);
	}

	#leaveInsertion() {
		const id = this.inserting;
		if (id !== null && !this.#hasOpenInsertion(id)) delete this.#typed[this.#insertionKey(id)];
		this.inserting = null;
	}

	/** A submitted review can't be edited, and what is typed would stay behind for good. */
	#showOpenCorrection(): boolean {
		const { segments } = this.record;
		const edited = segments.find(({ row_id }) => this.#hasOpenEdit(row_id));
		const preceding = segments.find(({ row_id }) => this.#hasOpenInsertion(row_id));
		if (edited) this.edit(edited);
		else if (preceding) this.insertAfter(preceding);
		else return false;
		this.fail('Save or cancel your open correction first.');
		return true;
	}

	/** Somebody removed the row at which the reviewer writes: the words go on as speech to be added. */
	#keepLostWords(before: QualityReview) {
		const isLost = (id: RowId | null): id is RowId => id !== null && !this.#segment(id);
		const { editing, inserting } = this;
		if (isLost(inserting)) this.#moveWords(before, inserting, this.insertionAfter(inserting));
		if (!isLost(editing)) return;
		const typed = this.editOf(editing);
		this.cancelEdit();
		if (typed?.words.text !== typed?.before.text) this.#moveWords(before, editing, typed);
	}

	#moveWords({ segments }: QualityReview, id: RowId, typed: Correction | undefined) {
		const at = segments.findIndex(({ row_id }) => row_id === id);
		const preceding = segments.slice(0, at).findLast(({ row_id }) => this.#segment(row_id));
		if (!typed || !preceding) return;
		this.insertAfter(preceding);
		const insertion = this.insertionAfter(preceding.row_id);
		if (insertion && !insertion.words.text) insertion.words = { ...typed.words };
	}

	/** A refused part keeps none of the others back, and is what the reviewer hears of. */
	async #bringEdits(id: RowId, { before }: Correction, sent: Correction) {
		const failures: unknown[] = [];
		const current = () => wordsOf(this.#segment(id)!);
		for (const { parts, lacking } of editsOf(id, sent)) {
			try {
				await this.bring(lacking, (operation) => {
					const isOvertaken = parts.some(
						(part) =>
							part in before &&
							sent.words[part] !== before[part] &&
							current()[part] !== before[part]
					);
					for (const part of parts) delete before[part];
					// The draft was read since, so the backend would take it
					if (isOvertaken) throw new ApiError('The review has changed since you opened it', 409);
					return this.apply(operation);
				});
			} catch (error) {
				failures.push(error);
			}
			if (this.isStale || this.hasEnded) break;
			if (!this.#segment(id)) {
				failures.push(new Error('Somebody else removed this segment.'));
				break;
			}
			for (const part of parts)
				if (!(part in before)) Object.assign(before, { [part]: current()[part] });
		}
		if (failures.length) throw failures[0];
	}
}
