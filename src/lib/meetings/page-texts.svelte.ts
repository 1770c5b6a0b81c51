import { UnsentForm } from '../unsent-form.svelte.ts';

/**
 * Texts that somebody changes for their own page alone, since nothing stores them. They last as long as
 * the tab, or until newer ones come.
 */
export class PageTexts<Texts extends Record<string, unknown>> {
	readonly #form: UnsentForm<Texts>;
	readonly #stored: () => Texts;

	constructor(key: string, stored: () => Texts) {
		this.#stored = stored;
		this.#form = new UnsentForm(key, stored());
	}

	get editing() {
		return this.#form.open;
	}
	get shown(): Texts {
		const { before, fields } = this.#form;
		const isCurrent = JSON.stringify(before) === JSON.stringify(this.#stored());
		return this.editing || isCurrent ? fields : this.#stored();
	}

	toggle = () => {
		if (this.editing) this.#form.open = false;
		else this.#form.edit(this.#stored());
	};

	change<Name extends keyof Texts>(name: Name, text: Texts[Name]) {
		const { editing } = this;
		if (!editing) this.#form.edit(this.#stored());
		this.#form.fields[name] = text;
		this.#form.open = editing;
	}
}
