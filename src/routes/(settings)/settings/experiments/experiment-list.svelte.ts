import { SvelteSet } from 'svelte/reactivity';
import { ConnectionError } from '#lib/api/refusal.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';
import { fetchExperiments, switchExperiment, type Experiment } from '#lib/settings/experiments.ts';

export class ExperimentList {
	loading = $state(true);
	loadError = $state('');
	toggleError = $state('');
	/** Those whose change is under way */
	readonly pending = new SvelteSet<string>();
	readonly #list = new OptimisticList<Experiment>();
	readonly #requests: {
		fetchExperiments: typeof fetchExperiments;
		switchExperiment: typeof switchExperiment;
	};

	constructor(requests = { fetchExperiments, switchExperiment }) {
		this.#requests = requests;
	}

	get experiments() {
		return this.#list.shown;
	}

	load = async () => {
		this.loading = true;
		this.loadError = '';
		try {
			await this.#read();
		} catch (error) {
			console.error('Failed to load experimental features:', error);
			this.loadError = 'Could not load experimental features.';
		}
		this.loading = false;
	};

	async toggle({ id, enabled }: Experiment) {
		if (this.pending.has(id)) return;
		const change = { enabled: !enabled, user_set: true };
		this.pending.add(id);
		this.toggleError = '';
		try {
			const stored = await this.#list.edit(id, change, () =>
				this.#requests.switchExperiment(id, change.enabled)
			);
			this.#list.apply([id], { enabled: stored });
		} catch (error) {
			console.error('Failed to update experimental feature:', error);
			this.toggleError = 'Could not save that change.';
			// It may be stored all the same
			if (error instanceof ConnectionError) await this.#read().catch(() => {});
		}
		this.pending.delete(id);
	}

	#read() {
		return this.#list.load(async () => {
			this.#list.saved = await this.#requests.fetchExperiments();
		});
	}
}
