/**
 * A field that somebody may be editing while the backend sends newer values: it follows them until
 * it is touched, and again once what was typed is saved.
 */
export class Draft<Value> {
	#saved = $state.raw() as Value;
	value = $state.raw() as Value;

	constructor(saved: Value) {
		this.#saved = this.value = saved;
	}

	get isEdited() {
		return this.value !== this.#saved;
	}

	follow(saved: Value) {
		if (!this.isEdited) this.value = saved;
		this.#saved = saved;
	}

	/** What was typed since it was sent is still to be saved. */
	markSaved(sent: Value) {
		this.#saved = sent;
	}
}
