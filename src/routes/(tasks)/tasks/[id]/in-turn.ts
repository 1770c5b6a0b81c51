/** Changes of one record go out one after the other, so that the last one is what stays. */
export class InTurn {
	#last = new Map<unknown, Promise<unknown>>();

	take<Answer>(record: unknown, change: () => Promise<Answer>): Promise<Answer> {
		const turn = (this.#last.get(record) ?? Promise.resolve()).then(change, change);
		this.#last.set(record, turn);
		return turn;
	}
}
