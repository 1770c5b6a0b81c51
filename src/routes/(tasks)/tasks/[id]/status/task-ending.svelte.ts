import { deleteFromBackend } from '#lib/api/named.ts';
import { path } from '#lib/api/path.ts';
import { messageOf } from '#lib/api/refusal.ts';
import { completeTask } from '#lib/tasks/requests.ts';
import type { ChecklistItem } from '#lib/tasks/workflow.ts';
import { track } from '#lib/tracker.ts';
import type { OpenTask } from '../open-task.svelte.ts';
import { updateSubtask } from '../requests.ts';

const backend = {
	completeTask,
	updateSubtask,
	deleteTask: (id: number) => deleteFromBackend(path`api/v1/tasks/${id}`)
};

/** Completing and deleting: both end the page once they are done. */
export class TaskEnding {
	question = $state<'complete' | 'delete'>();
	/** What completing the task would close */
	notDone = $state.raw<ChecklistItem[]>([]);
	error = $state('');
	#open: OpenTask;
	#backend: typeof backend;
	#leave: (address: string) => void;

	/** `leave` opens the page that follows. */
	constructor(open: OpenTask, leave: (address: string) => void, requests = backend) {
		this.#open = open;
		this.#backend = requests;
		this.#leave = leave;
	}

	close = () => {
		if (!this.#open.busy) this.question = undefined;
	};

	ask(question: 'complete' | 'delete') {
		this.error = '';
		this.notDone = this.#open.subtasks.filter(({ status }) => status !== 'done');
		this.question = question;
	}

	/** The page's banner lies behind the dialog, so that both say it. */
	#attempt = (work: () => Promise<unknown>, failure: string) =>
		this.#open.attempt(work, () => (this.error = this.#open.error = failure));

	async #closeSubtasks() {
		for (const { id } of this.notDone)
			await this.#backend.updateSubtask(this.#open.id, id, { status: 'done' });
	}

	async #complete() {
		const { id, task } = this.#open;
		if (!task.completed) this.#open.setTask(await this.#backend.completeTask(id));
		track('task_complete_return', { task_id: id });
		this.question = undefined;
		this.#leave('/flow');
	}

	complete = () =>
		this.#open.during(async () => {
			this.error = '';
			if (await this.#attempt(() => this.#closeSubtasks(), 'Failed to update subtasks'))
				await this.#attempt(() => this.#complete(), 'Failed to complete task');
		}, '');

	remove = async () => {
		const { id } = this.#open;
		await this.#open.during(
			async () => {
				await this.#backend.deleteTask(id);
				track('task_delete', { task_id: id });
				this.#leave('/tasks');
			},
			(problem) => (this.#open.error = messageOf(problem, 'Failed to delete task'))
		);
		this.question = undefined;
	};
}
