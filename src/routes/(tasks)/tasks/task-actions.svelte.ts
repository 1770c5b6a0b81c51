import { putToBackend } from '#lib/api/named.ts';
import { path } from '#lib/api/path.ts';
import { messageOf } from '#lib/api/refusal.ts';
import type { OptimisticList } from '#lib/optimistic.svelte.ts';
import {
	assignTask,
	changeTaskTeam,
	deleteTask,
	resolveTaskDeletionRequest,
	toggleTaskCompleted,
	toggleTaskFlagged,
	updateTaskPriority
} from '#lib/tasks/requests.ts';
import type { Task, TaskPriority } from '#lib/tasks/task.ts';
import { keepPlace } from '#lib/ui/lost-focus.ts';

const requests = {
	saveTitle: (id: number, title: string) => putToBackend<Task>(path`api/v1/tasks/${id}`, { title }),
	assignTask,
	changeTaskTeam,
	deleteTask,
	resolveTaskDeletionRequest,
	toggleTaskCompleted,
	toggleTaskFlagged,
	updateTaskPriority
};

/** Whose task it is, as the answer to a change of either tells it. */
const sharingOf = (task: Task) => ({
	team_id: task.team_id ?? null,
	team_name: task.team_name ?? null,
	assigned_to_user_id: task.assigned_to_user_id ?? null,
	assigned_to_name: task.assigned_to_name ?? null
});

type Step = () => Promise<void>;

/** What can be done to one task of the list, and the last thing that failed. */
export class TaskActions {
	#tasks: OptimisticList<Task>;
	#requests: typeof requests;
	failure = $state.raw<{ message: string; retry: Step }>();
	/** The title that is being edited */
	editing = $state<{ id: number; text: string; before: string }>();
	savingTitle = $state(false);
	/** The task of the question whether to delete it */
	deleting = $state.raw<Task>();
	#assigning = $state.raw<number[]>([]);
	#moving = $state.raw<number[]>([]);

	constructor(tasks: OptimisticList<Task>, backend = requests) {
		this.#tasks = tasks;
		this.#requests = backend;
	}

	isAssigning = ({ id }: Task) => this.#assigning.includes(id);
	isMoving = ({ id }: Task) => this.#moving.includes(id);

	/** Reports a failure on the page, from where the same step can be taken again. */
	async #attempt(step: Step, words: string | ((error: unknown) => string), log?: string) {
		try {
			await step();
		} catch (error) {
			if (log) console.error(log, error);
			this.failure = {
				message: typeof words === 'string' ? words : words(error),
				retry: () => this.#attempt(step, words, log)
			};
		}
	}

	retry() {
		const { retry } = this.failure!;
		this.failure = undefined;
		void keepPlace(retry());
	}

	editTitle({ id, title, description }: Task) {
		if (this.savingTitle) return;
		this.editing = { id, text: title || description || '', before: (title ?? '').trim() };
	}

	cancelEditing() {
		if (!this.savingTitle) this.#stopEditing();
	}

	#stopEditing() {
		void keepPlace();
		this.editing = undefined;
	}

	async saveTitle() {
		if (!this.editing) return;
		const { id, before } = this.editing;
		let title = '';
		await this.#attempt(
			async () => {
				if (this.savingTitle) return;
				// Taken again after a failure, it is about the same task, whichever is edited by then
				const isOpen = () => this.editing?.id === id;
				if (isOpen()) title = this.editing!.text.trim();
				if (title && title !== before) {
					this.savingTitle = true;
					try {
						await this.#tasks.edit(id, { title }, () => this.#requests.saveTitle(id, title));
					} finally {
						this.savingTitle = false;
					}
				}
				if (isOpen()) this.#stopEditing();
			},
			'Could not save the new title.',
			'Error updating task title:'
		);
	}

	setPriority({ id }: Task, priority: TaskPriority) {
		return this.#attempt(
			async () => {
				const change = { priority, priority_set_by_user: true };
				await this.#tasks.edit(id, change, () => this.#requests.updateTaskPriority(id, priority));
			},
			'Could not save the priority.',
			'Error updating task priority:'
		);
	}

	async setTeam({ id, team_id }: Task, teamId: number | null) {
		if (teamId === (team_id ?? null)) return;
		await this.#attempt(
			async () => {
				this.#moving = [...this.#moving, id];
				try {
					this.#tasks.apply([id], sharingOf(await this.#requests.changeTaskTeam(id, teamId)));
				} finally {
					this.#moving = this.#moving.filter((other) => other !== id);
				}
			},
			(error) => messageOf(error, "Could not change the task's team.")
		);
	}

	/** Somebody of another team takes the task there. */
	async assign(task: Task, userId: number | null, teamId = task.team_id ?? null) {
		const { id } = task;
		const moves = teamId !== (task.team_id ?? null);
		if (!moves && userId === (task.assigned_to_user_id ?? null)) return;
		const newTeam = moves && teamId !== null ? teamId : undefined;
		await this.#attempt(
			async () => {
				this.#assigning = [...this.#assigning, id];
				try {
					const changed = await this.#requests.assignTask(id, userId, newTeam);
					this.#tasks.apply([id], sharingOf(changed));
				} finally {
					this.#assigning = this.#assigning.filter((other) => other !== id);
				}
			},
			(error) => messageOf(error, 'Could not reassign the task.')
		);
	}

	toggleFocus = ({ id }: Task) =>
		this.#attempt(
			async () => {
				const { flagged, flagged_set_by_user } = await this.#requests.toggleTaskFlagged(id);
				void keepPlace();
				this.#tasks.apply([id], { flagged, flagged_set_by_user });
			},
			'Could not change the flag on this task.',
			'Error toggling task flag:'
		);

	toggleCompleted = ({ id, completed: before }: Task) =>
		this.#attempt(
			async () => {
				const { completed } = await this.#requests.toggleTaskCompleted(id);
				this.#tasks.apply([id], { completed });
			},
			before ? 'Could not unarchive the task.' : 'Could not archive the task.',
			'Error toggling task completion:'
		);

	delete = ({ id }: Task) =>
		this.#attempt(
			async () => {
				const { deletion_requested } = await this.#requests.deleteTask(id);
				console.log(deletion_requested ? `Asked to delete task ${id}` : `Deleted task ${id}`);
				this.#tasks.apply([id], null);
			},
			'Could not delete the task.',
			'Error deleting task:'
		);

	answerDeletion = ({ id }: Task, approve: boolean) =>
		this.#attempt(
			async () => {
				await this.#requests.resolveTaskDeletionRequest(id, approve);
				void keepPlace();
				const denied = {
					deletion_requested_by: null,
					deletion_requested_by_name: null,
					deletion_requested_at: null
				};
				this.#tasks.apply([id], approve ? null : denied);
			},
			'Could not answer the deletion request.',
			'Error resolving deletion request:'
		);
}
