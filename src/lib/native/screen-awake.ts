import { registerPlugin } from '@capacitor/core';
import { getShellPlatform } from '../platform.ts';

export const SCREEN_AWAKE_CALL = 'call';

type ScreenAwakePlugin = { enable(): Promise<void>; disable(): Promise<void> };

/** One switch with several holders: the screen stays on while any reason holds it. */
export class ScreenAwake {
	#reasons = new Set<string>();
	#applied = false;
	#queue = Promise.resolve();
	#plugin: () => ScreenAwakePlugin;

	constructor(plugin: () => ScreenAwakePlugin) {
		this.#plugin = plugin;
	}

	/** Requests are applied one at a time, each against the state that the last one left. */
	set = (active: boolean, reason = 'recording'): Promise<void> => {
		if (active) this.#reasons.add(reason);
		else this.#reasons.delete(reason);
		return (this.#queue = this.#queue.then(() => this.#apply()));
	};

	async #apply() {
		const wanted = this.#reasons.size > 0;
		if (wanted === this.#applied || getShellPlatform() !== 'android') return;
		try {
			await (wanted ? this.#plugin().enable() : this.#plugin().disable());
			this.#applied = wanted;
		} catch (error) {
			console.warn('Unable to change Android keep-screen-on state', error);
		}
	}
}

let plugin: ScreenAwakePlugin | undefined;

export const setScreenAwake = new ScreenAwake(
	() => (plugin ??= registerPlugin<ScreenAwakePlugin>('ScreenAwake'))
).set;
