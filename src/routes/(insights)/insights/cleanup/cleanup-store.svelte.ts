import { SvelteSet } from 'svelte/reactivity';
import { messageOf, isMissing } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';
import { StepReport } from '#lib/ui/messages/step-report.svelte.ts';
import type { CleanupDashboard, CleanupLogEntry, CleanupRunResult } from './cleanup.ts';
import * as cleanupRequests from './requests.ts';

export type CleanupFilters = { domain: string; agent: string };

const noFilters: CleanupFilters = { domain: '', agent: '' };

/** What the cleanup agents did. It outlives the page that shows it, not the sign-in. */
export class CleanupStore {
	filters = $state.raw(noFilters);
	running = $state(false);
	/** The counts of the last run that succeeded */
	lastRunResult = $state.raw<CleanupRunResult>();
	/** What an undo or a run failed with */
	readonly report = new StepReport(Infinity);
	readonly undoing = new SvelteSet<number>();
	readonly #dashboard: Latest<CleanupDashboard>;
	readonly #answer: Latest<CleanupLogEntry[], [string, string]>;
	#list = $state.raw(new OptimisticList<CleanupLogEntry>());
	/** Which filters the listed changes passed */
	#passed = $state.raw<CleanupFilters>();
	readonly #requests: typeof cleanupRequests;

	constructor(requests = cleanupRequests) {
		this.#requests = requests;
		this.#dashboard = new Latest(requests.fetchDashboard);
		this.#answer = new Latest(requests.fetchLogs);
		authStore.onUserChange(() => this.#reset());
	}

	get dashboard() {
		return this.#dashboard.data;
	}
	get loadingDashboard() {
		return this.#dashboard.loading;
	}
	/** Whether cleanup is switched off altogether */
	get featureDisabled() {
		return isMissing(this.#dashboard.error);
	}
	get isFiltered() {
		return !!(this.filters.domain || this.filters.agent);
	}
	/** What the latest loads failed with */
	get error(): string {
		const failure = this.#answer.error ?? this.#dashboard.error;
		const text = this.#answer.error ? 'Failed to load logs' : 'Failed to load dashboard';
		return failure ? messageOf(failure, text) : '';
	}
	/** None until something has come: an earlier filter's "nothing" says nothing about this one. */
	get logs(): CleanupLogEntry[] | undefined {
		const { shown } = this.#list;
		return this.#passed && (shown.length || this.#passed === this.filters) ? shown : undefined;
	}
	get loadingLogs() {
		return this.#answer.loading;
	}

	visit() {
		this.filters = noFilters;
		void this.load();
	}

	load = async () => {
		await Promise.all([this.#loadDashboard(), this.#loadLogs()]);
	};

	filter(change: Partial<CleanupFilters>) {
		this.filters = { ...this.filters, ...change };
		void this.#loadLogs();
	}

	run = async () => {
		if (this.running) return;
		this.running = true;
		this.lastRunResult = undefined;
		const result = await this.#act('Failed to run cleanup', this.#requests.runCleanup);
		if (result === 'late') return;
		this.running = false;
		this.lastRunResult = result;
		// One whose answer got lost may have changed things all the same
		await this.load();
	};

	async undo({ id }: CleanupLogEntry) {
		if (this.undoing.has(id)) return;
		this.undoing.add(id);
		const answer = await this.#act('Failed to undo', () => this.#requests.undoLog(id));
		if (answer === 'late') return;
		this.undoing.delete(id);
		if (!answer) return;
		this.#list.apply([id], { undone: true, undone_at: answer.undone_at });
		void this.#loadDashboard();
	}

	/** Nothing when it failed; "late" when whoever asked has gone. */
	async #act<Answer>(
		fallback: string,
		request: () => Promise<Answer>
	): Promise<Answer | undefined | 'late'> {
		const { signInId } = authStore;
		this.report.clear();
		try {
			const answer = await request();
			return signInId === authStore.signInId ? answer : 'late';
		} catch (error) {
			if (signInId !== authStore.signInId) return 'late';
			this.report.fail(this.#noted(error, fallback));
		}
	}

	#noted(error: unknown, fallback: string): string {
		const text = messageOf(error, fallback);
		console.error('[CleanupStore]', text);
		return text;
	}

	async #loadDashboard() {
		await this.#dashboard.load();
		const { error } = this.#dashboard;
		if (error && !isMissing(error)) this.#noted(error, 'Failed to load dashboard');
	}

	async #loadLogs() {
		const list = this.#list;
		const { filters } = this;
		await list.load(async () => {
			if (await this.#answer.load(filters.domain, filters.agent)) {
				list.saved = this.#answer.data!;
				this.#passed = filters;
			}
		});
		const { error } = this.#answer;
		if (!error || filters !== this.filters) return;
		this.#noted(error, 'Failed to load logs');
		// Those of another filter would pass for these
		if (this.#passed !== filters) this.#passed = undefined;
	}

	#reset() {
		this.#list = new OptimisticList();
		this.#passed = undefined;
		for (const latest of [this.#dashboard, this.#answer]) {
			latest.cancel();
			latest.data = undefined;
		}
		this.filters = noFilters;
		this.running = false;
		this.lastRunResult = undefined;
		this.undoing.clear();
		this.report.clear();
	}
}

export const cleanupStore = new CleanupStore();
