import { bulkCompleteTasks, bulkDeleteTasks } from '#lib/tasks/requests.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import { cleanText } from './clean-text.ts';
import type { TaskList } from './task-list.svelte.ts';

export type BulkVerb = 'complete' | 'delete';

export type BulkTaskEntry = {
	id: number;
	title: string;
	groupLabel?: string;
	/** A teammate has asked for it to go */
	pendingDeletion: boolean;
};

export const countOfTasks = (count: number) => `${count} ${count === 1 ? 'task' : 'tasks'}`;

const verbs = {
	complete: { send: bulkCompleteTasks, change: { completed: true }, done: 'Completed' },
	delete: { send: bulkDeleteTasks, change: null, done: 'Deleted' }
};

/** The tasks that are picked for one action, and the question that comes before it. */
export class TaskSelection {
	#list: TaskList;
	#verbs: typeof verbs;
	#signature?: string;
	ids = $state.raw<ReadonlySet<number>>(new Set());
	asking = $state.raw<{ verb: BulkVerb; tasks: BulkTaskEntry[] }>();
	busy = $state(false);

	constructor(list: TaskList, requests = verbs) {
		this.#list = list;
		this.#verbs = requests;
	}

	hasAll = (tasks: { id: number }[]) =>
		tasks.length > 0 && tasks.every(({ id }) => this.ids.has(id));

	/** Adds the tasks, or removes them when all are selected already. */
	toggle(tasks: { id: number }[]) {
		if (this.hasAll(tasks)) return this.remove(tasks);
		this.ids = new Set([...this.ids, ...tasks.map(({ id }) => id)]);
	}

	remove(tasks: { id: number }[]) {
		const ids = new Set(this.ids);
		for (const { id } of tasks) ids.delete(id);
		this.ids = ids;
	}

	clear() {
		this.ids = new Set();
	}

	/** Nothing may happen to tasks that somebody no longer sees. */
	follow(signature: string) {
		const changed = this.#signature !== undefined && signature !== this.#signature;
		this.#signature = signature;
		if (!changed || !this.ids.size) return;
		this.clear();
		this.asking = undefined;
		toastStore.add('Selection cleared, the list changed', 'info');
	}

	ask(verb: BulkVerb) {
		const labels = new Map(
			this.#list.groups.flatMap(({ label, tasks }) => tasks.map(({ id }) => [id, label] as const))
		);
		const tasks = this.#list.found
			.filter(({ id }) => this.ids.has(id))
			.map(({ id, title, description, deletion_requested_by }) => ({
				id,
				title: cleanText(title || description) || 'No title',
				groupLabel: labels.get(id),
				pendingDeletion: deletion_requested_by != null
			}));
		this.asking = { verb, tasks };
	}

	async confirm() {
		if (!this.asking || this.busy) return;
		const { verb, tasks } = this.asking;
		const { send, change, done } = this.#verbs[verb];
		const ids = tasks.map(({ id }) => id);
		if (!tasks.length) {
			this.asking = undefined;
			return;
		}
		this.busy = true;
		try {
			await send(ids);
			this.#list.tasks.apply(ids, change);
			toastStore.add(`${done} ${countOfTasks(tasks.length)}`, 'success');
			this.clear();
			this.asking = undefined;
		} catch (error) {
			console.error(`Bulk ${verb} failed:`, error);
			toastStore.add(`Failed to ${verb} tasks. Please try again.`, 'error');
		} finally {
			this.busy = false;
		}
	}
}
