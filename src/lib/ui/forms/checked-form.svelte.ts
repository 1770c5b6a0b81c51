import { tick } from 'svelte';

/** For each field, what it lacks; nothing when it is fine. */
export type Schema<Values> = {
	[Field in keyof Values]?: (values: Values) => string | false | undefined;
};

/**
 * Values with the first fault of each field. A field is checked when it is left after an edit, and
 * on every further edit while a fault shows, so that nobody is corrected while still typing.
 */
export class CheckedForm<Values extends Record<string, string>> {
	values: Values;
	errors = $state.raw<Partial<Record<keyof Values, string>>>({});
	#schema: Schema<Values>;
	#touched: Partial<Record<keyof Values, 'edited' | 'checked'>> = {};

	constructor(schema: Schema<Values>, values: Values) {
		this.#schema = schema;
		this.values = $state(values);
	}

	/** Checks the named fields from now on, or all of them. */
	check(...fields: (keyof Values)[]) {
		for (const field of fields.length ? fields : this.#fields) this.#touched[field] = 'checked';
		this.#show(this.#fields.filter((field) => this.#touched[field] === 'checked'));
	}

	/** For the form's input events */
	edited = ({ target }: Event) => {
		this.#touched[(target as HTMLInputElement).name as keyof Values] ??= 'edited';
		this.#show(this.#fields.filter((field) => this.errors[field]));
	};

	/** For the form's focusout events */
	left = ({ target }: Event) => {
		const { name } = target as HTMLInputElement;
		// A message that appears now would push the pressed button away from under its click
		const pressing = document.querySelector('button:active, a:active');
		if (!pressing && this.#touched[name as keyof Values]) this.check(name);
	};

	get #fields(): (keyof Values)[] {
		return Object.keys(this.#schema);
	}

	#show(fields: (keyof Values)[]) {
		const found = fields.map((field) => [field, this.#schema[field]?.(this.values)]);
		this.errors = Object.fromEntries(found.filter(([, error]) => error));
	}
}

/** Leads to the first field that shows a fault. */
export async function focusFault(form: HTMLFormElement) {
	await tick();
	form.querySelector<HTMLElement>('[aria-invalid]')?.focus();
}
