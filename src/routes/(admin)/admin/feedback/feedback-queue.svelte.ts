import { ConnectionError, messageOf } from '#lib/api/refusal.ts';
import * as feedbackRequests from '#lib/feedback/feedback.ts';
import type {
	FeedbackChange,
	FeedbackKind,
	FeedbackReport,
	FeedbackStatus
} from '#lib/feedback/feedback.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';
import { makeOnce } from '#lib/make-once.ts';
import { createSaveState } from '#lib/ui/messages/save-state.svelte.ts';

type Requests = Pick<
	typeof feedbackRequests,
	'listFeedback' | 'getFeedbackCounts' | 'updateFeedback'
>;

type InTurn = <Answer>(request: () => Promise<Answer>) => Promise<Answer>;

/** The changes of one report's status go out one after another. */
class StatusChanges {
	readonly saving = createSaveState();
	#last: Promise<unknown> = Promise.resolve();

	/**
	 * `make` begins at once; what it hands to `inTurn` waits for the earlier changes. The latest one
	 * decides what is shown. Answers whether it was stored.
	 */
	async follow(make: (inTurn: InTurn) => Promise<unknown>, failure: string): Promise<boolean> {
		const earlier = this.#last;
		this.saving.start();
		const change = make((request) => earlier.then(request));
		this.#last = change.catch(() => {});
		const mine = this.#last;
		try {
			await change;
			if (mine === this.#last) this.saving.succeed();
			return true;
		} catch (error) {
			if (mine === this.#last) this.saving.fail(messageOf(error, failure));
			return false;
		}
	}
}

export class FeedbackQueue {
	filters = $state({
		kind: '' as FeedbackKind | '',
		status: '' as FeedbackStatus | '',
		openOnly: true
	});
	readonly #list = new OptimisticList<FeedbackReport>();
	readonly #loaded;
	readonly #counts;
	readonly #changes = new Map<number, StatusChanges>();
	readonly #requests: Requests;
	#closePanel = () => {};

	constructor(requests: Requests = feedbackRequests) {
		this.#requests = requests;
		this.#loaded = new Latest(requests.listFeedback);
		this.#counts = new Latest(requests.getFeedbackCounts);
	}

	get reports() {
		return this.#list.shown;
	}
	/** The last ones that came: a page that can't count still works */
	get counts() {
		return this.#counts.data;
	}
	get loading() {
		return this.#loaded.loading;
	}
	get hasLoaded() {
		return this.#loaded.data !== undefined;
	}
	get error() {
		const { error } = this.#loaded;
		return error ? messageOf(error, 'Could not load the feedback queue.') : '';
	}

	load = async () => {
		const { kind, status, openOnly } = this.filters;
		void this.#counts.load();
		await this.#list.load(async () => {
			const isLatest = await this.#loaded.load({
				kind: kind || undefined,
				status: status || undefined,
				openOnly: openOnly && !status
			});
			if (isLatest) this.#list.saved = this.#loaded.data!;
		});
	};

	changesOf(id: number): StatusChanges {
		const known = this.#changes.get(id) ?? new StatusChanges();
		this.#changes.set(id, known);
		return known;
	}

	async setStatus(id: number, status: FeedbackStatus): Promise<void> {
		const isStored = await this.changesOf(id).follow(
			(inTurn) => this.#list.edit(id, { status }, () => inTurn(() => this.#change(id, { status }))),
			'Could not update that report.'
		);
		if (isStored) void this.#counts.load();
	}

	/** Answers whether the report is resolved now. */
	async resolve(id: number, text: string, notify: boolean): Promise<boolean> {
		const resolution_note = text.trim() || null;
		// A second request would send a second mail
		const resolveOnce = makeOnce(
			`resolution_${id}`,
			(change: FeedbackChange) => this.#change(id, change),
			() => this.#find(id, { status: 'resolved' })
		);
		const isStored = await this.changesOf(id).follow(async (inTurn) => {
			const stored = await inTurn(() =>
				resolveOnce({ status: 'resolved', resolution_note, notify })
			);
			this.#list.apply([id], { status: 'resolved', resolution_note, ...noteOf(stored) });
		}, 'Could not resolve that report.');
		if (isStored) void this.#counts.load();
		return isStored;
	}

	/** As it stands by now, perhaps with a colleague's words */
	async read(id: number): Promise<FeedbackReport | undefined> {
		let report: FeedbackReport | undefined;
		// What is saved before a late answer comes stays
		await this.#list.load(async () => {
			report = (await this.#requests.listFeedback()).find((report) => report.id === id);
			if (report)
				this.#list.saved = this.#list.saved.map((known) => (known.id === id ? report! : known));
		});
		return report;
	}

	async saveNote(id: number, text: string): Promise<void> {
		const admin_notes = text.trim() || null;
		await this.#change(id, { admin_notes });
		this.#list.apply([id], { admin_notes });
	}

	/** Only one panel is open on the page. */
	opensPanel(close: () => void) {
		if (close === this.#closePanel) return;
		this.#closePanel();
		this.#closePanel = close;
	}

	/** The answer may get lost on its way; then the report itself says whether it was changed. */
	async #change(id: number, change: FeedbackChange): Promise<Partial<FeedbackReport>> {
		try {
			return await this.#requests.updateFeedback(id, change);
		} catch (error) {
			if (!(error instanceof ConnectionError)) throw error;
			const stored = await this.#find(id, change).catch(() => undefined);
			if (!stored) throw error;
			return stored;
		}
	}

	/** The report, if it has this status or note. */
	async #find(id: number, { status, admin_notes }: FeedbackChange) {
		const reports = await this.#requests.listFeedback({ status });
		const report = reports.find((report) => report.id === id);
		const isOther = admin_notes !== undefined && (report?.admin_notes || null) !== admin_notes;
		return isOther ? undefined : report;
	}
}

const noteOf = ({ resolution_note }: Partial<FeedbackReport>) =>
	resolution_note === undefined ? {} : { resolution_note };
