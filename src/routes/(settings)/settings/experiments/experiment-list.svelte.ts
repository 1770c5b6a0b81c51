import { fetchExperiments, switchExperiment, type Experiment } from '#lib/settings/experiments.ts';
import { Records } from '../records.svelte.ts';

export class ExperimentList extends Records<Experiment> {
	toggleError = $state('');
	readonly #switch: typeof switchExperiment;

	constructor(requests = { fetchExperiments, switchExperiment }) {
		super(async () => {
			try {
				return await requests.fetchExperiments();
			} catch (error) {
				console.error('Failed to load experimental features:', error);
				throw error;
			}
		});
		this.#switch = requests.switchExperiment;
	}

	async toggle({ id, enabled }: Experiment) {
		this.toggleError = '';
		try {
			await this.change(id, { enabled: !enabled, user_set: true }, async () => ({
				enabled: await this.#switch(id, !enabled)
			}));
		} catch (error) {
			console.error('Failed to update experimental feature:', error);
			this.toggleError = 'Could not save that change.';
		}
	}
}
