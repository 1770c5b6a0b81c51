import type { ProjectList } from './project-list.svelte.ts';

export const DEFAULT_COLOR = '#7c3aed';
const empty = { name: '', description: '', color: DEFAULT_COLOR };

/** The dialog that makes a project. It keeps what was typed until that is saved. */
export class NewProject {
	open = $state(false);
	creating = $state(false);
	fields = $state({ ...empty });
	#list: ProjectList;

	constructor(list: ProjectList) {
		this.#list = list;
	}

	create = async () => {
		const { name, description, color } = this.fields;
		if (!name.trim() || this.creating) return;
		this.creating = true;
		const created = await this.#list.create({
			name: name.trim(),
			description: description.trim() || null,
			color: color || null
		});
		this.creating = false;
		if (!created) return;
		this.open = false;
		this.fields = { ...empty };
	};

	/** What is typed, as a text that can be kept */
	read = () =>
		this.fields.name || this.fields.description
			? JSON.stringify({ open: this.open, fields: this.fields })
			: '';

	resume = (text: string) => void Object.assign(this, JSON.parse(text));
}
