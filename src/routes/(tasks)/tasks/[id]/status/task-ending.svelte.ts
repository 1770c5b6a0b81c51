import { messageOf, unlessMissing } from '#lib/api/refusal.ts';
import { completeTask } from '#lib/tasks/requests.ts';
import type { ChecklistItem } from '#lib/tasks/workflow.ts';
import { track } from '#lib/tracker.ts';
import type { OpenTask } from '../open-task.svelte.ts';
import { deleteTask, updateSubtask } from '../requests.ts';

const backend = { completeTask, updateSubtask, deleteTask };

/** Completing and deleting: both end the page once they are done. */
export class TaskEnding {
	question = $state<'complete' | 'delete'>();
	/** What completing the task would close */
	notDone = $state.raw<ChecklistItem[]>([]);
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
		this.question = undefined;
	};

	ask(question: 'complete' | 'delete') {
		this.notDone = this.#open.subtasks.filter(({ status }) => status !== 'done');
		this.question = question;
	}

	/** The dialog shows what is thrown, as long as it is there; the page's banner lies behind it. */
	async #finish(work: () => Promise<unknown>, wordsOf: (problem: unknown) => string) {
		let message = '';
		await this.#open.during(work, (problem) => {
			message = wordsOf(problem);
			this.#open.visit.report(this.#open.task.title, message);
		});
		if (message && !this.#open.visit.isOver) throw new Error(message);
	}

	complete = async () => {
		const { id, task } = this.#open;
		let failure = 'Failed to update subtasks';
		await this.#finish(
			async () => {
				for (const item of this.notDone)
					await unlessMissing(this.#backend.updateSubtask(id, item.id, { status: 'done' }));
				failure = 'Failed to complete task';
				if (!task.completed) this.#open.setTask(await this.#backend.completeTask(id));
				track('task_complete_return', { task_id: id });
				this.#leave('/flow');
			},
			() => failure
		);
	};

	remove = async () => {
		const { id } = this.#open;
		await this.#finish(
			async () => {
				await unlessMissing(this.#backend.deleteTask(id));
				track('task_delete', { task_id: id });
				this.#leave('/tasks');
			},
			(problem) => messageOf(problem, 'Failed to delete task')
		);
	};
}
