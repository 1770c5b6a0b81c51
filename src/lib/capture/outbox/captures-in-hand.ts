/**
 * Says who works on a capture: one form or delivery at a time, over all tabs. What a tab had in hand is
 * free again once it has gone.
 */
export class CapturesInHand {
	#held = new Map<string, () => void>();
	#locks: LockManager | undefined;

	constructor(locks: LockManager | undefined = navigator.locks) {
		this.#locks = locks;
	}

	has = (id: string) => this.#held.has(id);

	/** False when somebody has it in hand already. */
	async take(id: string): Promise<boolean> {
		if (this.has(id)) return false;
		this.#held.set(id, () => {});
		const taken = !this.#locks || (await this.#lock(this.#locks, id));
		if (!taken) this.#held.delete(id);
		return taken;
	}

	letGo(id: string) {
		this.#held.get(id)?.();
		this.#held.delete(id);
	}

	#lock(locks: LockManager, id: string): Promise<boolean> {
		return new Promise((answer) => {
			const hold = (lock: Lock | null) => {
				answer(!!lock);
				if (!lock || !this.has(id)) return;
				// The lock lasts as long as this promise
				return new Promise<void>((release) => this.#held.set(id, release));
			};
			// A browser that forbids locks still sends captures
			locks.request(`capture ${id}`, { ifAvailable: true }, hold).catch(() => answer(true));
		});
	}
}
