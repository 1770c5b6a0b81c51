import type { ProjectChanges } from '../requests.ts';
import type { OpenProject } from './open-project.svelte.ts';

type Details = { name: string; description: string };

/** The dialog that changes a project's name and description. */
export class DetailsForm {
	/** Missing while the dialog is closed */
	fields = $state<Details>();
	/** What somebody else changes meanwhile stays as they left it */
	#before: Details = { name: '', description: '' };
	#open: OpenProject;

	constructor(open: OpenProject) {
		this.#open = open;
	}

	show = () => {
		const { name, description } = this.#open.project!;
		this.#before = { name: name ?? '', description: description ?? '' };
		this.fields = { ...this.#before };
		this.#open.saveError = '';
	};

	close = () => {
		this.fields = undefined;
	};

	save = async () => {
		const { fields } = this;
		const saved = await this.#open.save('details', this.#changes());
		// Otherwise it was closed meanwhile, and perhaps opened again
		if (saved && this.fields === fields) this.close();
	};

	#changes(): ProjectChanges {
		const { name, description } = this.fields!;
		const changes: ProjectChanges = {};
		if (name.trim() && name.trim() !== this.#before.name) changes.name = name.trim();
		if (description !== this.#before.description) changes.description = description.trim() || null;
		return changes;
	}

	/** What is typed, as a text that can be kept */
	read = () => (this.fields ? JSON.stringify([this.fields, this.#before]) : '');

	resume = (text: string) => {
		[this.fields, this.#before] = JSON.parse(text);
	};
}
