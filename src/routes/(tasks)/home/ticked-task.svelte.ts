import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { completeTask, toggleTaskCompleted, toggleTo } from '#lib/tasks/requests.ts';
import type { Task } from '#lib/tasks/task.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import type { DashboardItem } from './dashboard-item.ts';

const reopenTask = (id: number) => toggleTo('completed', false, () => toggleTaskCompleted(id));

type Requests = Record<'completeTask' | 'reopenTask', (id: number) => Promise<Task>>;

/** A task whose box shows the last tick at once, and takes it back when it couldn't be saved. */
export class TickedTask {
	readonly item: DashboardItem;
	#shown = $state(false);
	#saved: boolean;
	#saving = false;
	#requests: Requests;

	constructor(item: DashboardItem, requests: Requests = { completeTask, reopenTask }) {
		this.item = item;
		this.#shown = this.#saved = item.completed;
		this.#requests = requests;
	}

	get completed() {
		return this.#shown;
	}
	set completed(completed) {
		this.#shown = completed;
		// Each request is a toggle, so they go one by one
		if (!this.#saving) void this.#save();
	}

	async #save() {
		const { signInId } = authStore;
		const { completeTask, reopenTask } = this.#requests;
		this.#saving = true;
		try {
			while (this.#saved !== this.#shown && signInId === authStore.signInId) {
				const wanted = this.#shown;
				const { completed } = await (wanted ? completeTask : reopenTask)(this.item.id);
				this.#saved = completed;
				if (completed !== wanted) throw new Error();
			}
		} catch (error) {
			// Ticked back meanwhile: it stands as it was wished for
			if (this.#shown === this.#saved) return;
			const failure = `Could not ${this.#shown ? 'complete' : 'reopen'} “${this.item.text}”.`;
			this.#shown = this.#saved;
			if (signInId === authStore.signInId) {
				console.error(failure, error);
				toastStore.add(failure, 'error');
			}
		} finally {
			this.#saving = false;
		}
	}
}
