import type { SampleTask } from './sample-team.ts';
import { ShortList } from './short-list.svelte.ts';

/** A task with what is ticked and flagged in its row. */
export class TaskEntry {
	readonly task: SampleTask;
	isDone = $state(false);
	isFlagged = $state(false);

	constructor(task: SampleTask) {
		this.task = task;
		this.isFlagged = task.flagged;
	}
}

export class SampleTasks {
	onlyFlagged = $state(false);
	readonly #entries: TaskEntry[];
	// Nothing leaves the list while somebody sets flags in it
	readonly list = new ShortList(8, () =>
		this.#entries.filter(({ task }) => !this.onlyFlagged || task.flagged)
	);

	constructor(tasks: SampleTask[]) {
		this.#entries = tasks.map((task) => new TaskEntry(task));
	}
}
