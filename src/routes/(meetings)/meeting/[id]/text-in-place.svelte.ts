import { UnsentForm } from '#lib/unsent-form.svelte.ts';

type Id = number | string;

/** One text of many that is being changed where it stands, such as a sentence of a transcript. */
export class TextInPlace {
	readonly form: UnsentForm<{
		/** Where the field stands */
		place: Id;
		/** Whose text it is */
		subject: Id;
		text: string;
	}>;
	#isCalled = $state(false);
	#isThere: (place: Id) => boolean;

	/** `isThere` tells whether the page still has a place, which new processing or other people may take away. */
	constructor(key: string, isThere: (place: Id) => boolean) {
		this.#isThere = isThere;
		this.form = new UnsentForm(key, { text: '', place: '', subject: '' });
	}

	/** Whether its field, which may be far away, should get the focus. */
	get isCalled() {
		return this.#isCalled;
	}

	isAt = (place: Id | null | undefined) => this.form.open && this.form.fields.place === place;

	/** What is being typed at another place stays, and gets the focus. */
	edit(place: Id, text: string, subject = place) {
		const { form } = this;
		const { text: typed, place: typedAt } = form.fields;
		const isTyped = form.open && typed !== form.before.text && this.#isThere(typedAt);
		if (!isTyped && !form.saving.busy) {
			form.discard();
			form.edit({ text, place, subject });
		}
		this.#isCalled = true;
	}

	cancel = () => {
		if (!this.form.saving.busy) this.form.discard();
	};

	/** For the field. */
	takeFocus = (field: HTMLElement) => {
		if (!this.#isCalled) return;
		this.#isCalled = false;
		field.focus();
	};

	/** A text of blanks is no text. */
	async save(send: (subject: Id, text: string) => Promise<unknown>): Promise<void> {
		const text = this.form.fields.text.trim();
		if (!text) return;
		await this.form.send(async ({ subject }) => {
			await send(subject, text);
			return true;
		});
	}
}
