import { authStore } from './auth/auth-state.svelte.ts';
import { toastStore } from './ui/messages/toasts.svelte.ts';

/**
 * Somebody's stay on a page, or with a part of it, which ends with it: `onDestroy(visit.end)`. A
 * change can fail later than that, and then the page's own place for failures is gone.
 */
export class Visit {
	#isOver = false;
	readonly #visitor = authStore.userId;

	get isOver() {
		return this.#isOver;
	}

	end = () => {
		this.#isOver = true;
	};

	/**
	 * `show` puts a failure on the page, unless that shows it by itself; once the page has gone, a toast
	 * says what wasn't saved.
	 */
	report(record: string, message: string, show?: (message: string) => unknown) {
		if (!this.#isOver) show?.(message);
		else if (authStore.userId === this.#visitor)
			toastStore.add(`“${record}”: ${message}`, 'error', 0);
	}
}
