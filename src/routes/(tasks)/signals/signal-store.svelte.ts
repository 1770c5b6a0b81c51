import { apiClient, statusLine } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import { messageOf, isMissing } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type { Signal, SignalBatch, SignalVerdict } from '#lib/tasks/signal.ts';

type BatchId = NonNullable<SignalBatch['batch_id']>;

const countIn = (batches: SignalBatch[]) =>
	batches.reduce((sum, { signals }) => sum + signals.length, 0);

/** The changes that wait for the user's judgement, in batches. */
export class SignalStore {
	batches = $state.raw<SignalBatch[]>([]);
	currentBatchIndex = $state(0);
	currentSignalIndex = $state(0);
	/** Since the last load */
	ratedCount = $state(0);
	validating = $state(false);
	error = $state<string | null>(null);
	featureDisabled = $state(false);
	#client: Pick<typeof apiClient, 'get' | 'post'>;
	#loaded: Latest<SignalBatch[], [domain?: string]>;

	readonly currentBatch = $derived(this.batches[this.currentBatchIndex] ?? null);
	readonly currentSignal = $derived(this.currentBatch?.signals[this.currentSignalIndex] ?? null);
	readonly totalCount = $derived(countIn(this.batches));
	readonly remainingCount = $derived(
		Math.max(0, countIn(this.batches.slice(this.currentBatchIndex)) - this.currentSignalIndex)
	);

	constructor(client: Pick<typeof apiClient, 'get' | 'post'> = apiClient) {
		this.#client = client;
		this.#loaded = new Latest(async (domain) => {
			// Without a domain nothing follows the question mark
			const address = `/api/v1/signals/batch${query({ domain }) || '?'}`;
			const batches = listIn<SignalBatch>(await this.#client.get(address, statusLine));
			return batches.filter(({ signals }) => signals?.length);
		});
		authStore.onUserChange(() => this.#reset());
	}

	get loading() {
		return this.#loaded.loading;
	}

	async loadBatches(domain?: string) {
		this.error = null;
		this.featureDisabled = false;
		if (await this.#loaded.load(domain)) return this.#show(this.#loaded.data!);
		const { error } = this.#loaded;
		if (!error) return;
		if (isMissing(error)) {
			this.featureDisabled = true;
			this.batches = [];
		} else this.#fail(error, 'Failed to load signals');
	}

	/** Answers null when it failed. */
	async validateSignal(
		id: Signal['id'],
		action: SignalVerdict,
		notes?: string,
		edited_proposal?: Signal['proposal']
	): Promise<unknown> {
		const rating = { action, notes: notes || undefined, edited_proposal };
		const answer = await this.#rate(
			path`/api/v1/signals/${id}/validate`,
			rating,
			'Failed to validate signal'
		);
		if (answer) this.#removeSignal(id);
		return answer;
	}

	async validateBatch(batchId: BatchId, action: SignalVerdict, notes?: string): Promise<unknown> {
		const answer = await this.#rate(
			path`/api/v1/signals/batch/${batchId}/validate`,
			{ action, notes: notes || undefined },
			'Failed to validate batch'
		);
		const batch = this.batches.find(({ batch_id }) => batch_id === batchId);
		if (!answer || !batch) return answer;
		this.ratedCount += batch.signals.length;
		this.#keep(this.batches.filter((other) => other !== batch));
		this.currentSignalIndex = 0;
		return answer;
	}

	removeCurrentSignal() {
		if (this.currentSignal) this.#removeSignal(this.currentSignal.id);
	}

	/** By its id: the list may have changed since it was rated. */
	#removeSignal(id: Signal['id']) {
		const current = this.currentBatch;
		const batches = this.batches.flatMap((batch) => {
			const signals = batch.signals.filter((signal) => signal.id !== id);
			if (signals.length === batch.signals.length) return batch;
			return signals.length ? { ...batch, signals, count: signals.length } : [];
		});
		const removed = this.totalCount - countIn(batches);
		if (!removed) return;
		this.ratedCount += removed;
		this.#keep(batches);
		const { signals = [], batch_id } = this.currentBatch ?? {};
		this.currentSignalIndex =
			batch_id === current?.batch_id
				? Math.min(this.currentSignalIndex, Math.max(0, signals.length - 1))
				: 0;
	}

	#keep(batches: SignalBatch[]) {
		this.batches = batches;
		this.currentBatchIndex = Math.min(this.currentBatchIndex, Math.max(0, batches.length - 1));
	}

	#show(batches: SignalBatch[]) {
		this.batches = batches;
		this.currentBatchIndex = this.currentSignalIndex = this.ratedCount = 0;
	}

	async #rate(address: string, rating: unknown, fallback: string): Promise<unknown> {
		const { signInId } = authStore;
		this.validating = true;
		this.error = null;
		try {
			const answer = await this.#client.post(address, rating, statusLine);
			if (signInId !== authStore.signInId) return null;
			this.validating = false;
			return answer;
		} catch (failure) {
			if (signInId !== authStore.signInId) return null;
			this.validating = false;
			// It waits for nobody any more: rated elsewhere, or by a try whose answer got lost
			if (isMissing(failure)) return {};
			this.#fail(failure, fallback);
			return null;
		}
	}

	#fail(failure: unknown, fallback: string) {
		this.error = messageOf(failure, fallback);
		console.error('[SignalStore]', this.error);
	}

	#reset() {
		this.#loaded.cancel([]);
		this.#show([]);
		this.validating = false;
		this.error = null;
		this.featureDisabled = false;
	}
}

export const signalStore = new SignalStore();
