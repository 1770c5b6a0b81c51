import { aside } from '#lib/api/aside.ts';
import { apiClient } from '#lib/api/json.ts';
import { putToBackend } from '#lib/api/named.ts';
import { path } from '#lib/api/path.ts';
import { messageOf, unlessMissing } from '#lib/api/refusal.ts';
import { unlessChanged } from '#lib/changed-elsewhere.ts';
import type { OptimisticList } from '#lib/optimistic.svelte.ts';
import {
	assignTask,
	changeTaskTeam,
	deleteTask,
	resolveTaskDeletionRequest,
	toggleTaskCompleted,
	toggleTaskFlagged,
	toggleTo,
	updateTaskPriority
} from '#lib/tasks/requests.ts';
import type { Task, TaskPriority } from '#lib/tasks/task.ts';
import { Visit } from '#lib/visit.ts';
import { keepPlace } from '#lib/ui/lost-focus.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { cleanText } from './clean-text.ts';

const requests = {
	fetchTask: async (id: number) =>
		(await apiClient.get<{ task: Task }>(path`/api/v1/tasks/${id}`)).task,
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

/** What stands in the title's place */
const textOf = ({ title, description }: Task) => title || description || '';

type Step = () => Promise<void>;
type Named = Pick<Task, 'id'> & Partial<Pick<Task, 'title' | 'description'>>;

/** What can be done to one task of the list, and the last thing that failed. Made with its page. */
export class TaskActions {
	#tasks: OptimisticList<Task>;
	#requests: typeof requests;
	readonly visit = new Visit();
	failure = $state.raw<{ id: number; message: string; retry: Step }>();
	/** The task of the question whether to delete it */
	deleting = $state.raw<Task>();
	readonly #title = new UnsentForm('unsent_task_title', { id: 0, text: '', before: '' });
	#assigning = $state.raw<number[]>([]);
	#moving = $state.raw<number[]>([]);

	constructor(tasks: OptimisticList<Task>, backend = requests) {
		this.#tasks = tasks;
		this.#requests = backend;
	}

	isAssigning = ({ id }: Task) => this.#assigning.includes(id);
	isMoving = ({ id }: Task) => this.#moving.includes(id);

	/** Reports a failure on the page, from where the same step can be taken again. */
	async #attempt(
		task: Named,
		step: Step,
		words: string | ((error: unknown) => string),
		log?: string
	) {
		try {
			await step();
			// Whatever went wrong with it before has been got over
			if (this.failure?.id === task.id) this.failure = undefined;
		} catch (error) {
			if (log) console.error(log, error);
			const retry = () => this.#attempt(task, step, words, log);
			const name = cleanText(task.title || task.description) || 'No title';
			const text = typeof words === 'string' ? words : words(error);
			this.visit.report(name, text, (message) => {
				this.failure = { id: task.id, message, retry };
			});
		}
	}

	retry() {
		const { retry } = this.failure!;
		this.failure = undefined;
		void keepPlace(retry());
	}

	/** The title that is being edited */
	get editing() {
		return this.#title.open ? this.#title.fields : undefined;
	}

	get savingTitle() {
		return this.#title.saving.busy;
	}

	/** Whether anything has been typed there */
	get isRetyped() {
		return this.#title.fields.text !== this.#title.before.text;
	}

	editTitle(task: Task) {
		if (this.savingTitle) return;
		const { id, title } = task;
		this.#title.discard();
		this.#title.edit({ id, text: textOf(task), before: (title ?? '').trim() });
	}

	cancelEditing() {
		if (this.savingTitle) return;
		void keepPlace();
		this.#title.discard();
	}

	async saveTitle() {
		if (!this.editing || this.savingTitle) return;
		const { id, before } = this.editing;
		let title = '';
		const save = () => this.#tasks.edit(id, { title }, () => this.#requests.saveTitle(id, title));
		await this.#attempt(
			{ id, title: before },
			async () => {
				if (this.savingTitle) return;
				// Taken again after a failure, it is about the same task, whichever is edited by then
				if (this.editing?.id !== id) return void (await save());
				title = this.editing.text.trim();
				if (!title || title === before) return this.cancelEditing();
				let failure: unknown;
				const attempt = async () => {
					const stored = await aside(this.#requests.fetchTask(id), undefined);
					if (stored) this.#title.mayReplace({ text: textOf(stored) });
					return save();
				};
				await keepPlace(
					this.#title.send(() => attempt().catch((problem: unknown) => void (failure = problem)))
				);
				if (failure) throw failure;
			},
			(error) => unlessChanged(error, 'Could not save the new title.'),
			'Error updating task title:'
		);
	}

	setPriority(task: Task, priority: TaskPriority) {
		const { id } = task;
		return this.#attempt(
			task,
			async () => {
				const change = { priority, priority_set_by_user: true };
				await this.#tasks.edit(id, change, () => this.#requests.updateTaskPriority(id, priority));
			},
			'Could not save the priority.',
			'Error updating task priority:'
		);
	}

	async setTeam(task: Task, teamId: number | null) {
		const { id } = task;
		if (teamId === (task.team_id ?? null)) return;
		await this.#attempt(
			task,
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
			task,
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

	toggleFocus = (task: Task) =>
		this.#attempt(
			task,
			async () => {
				const { id } = task;
				const toggle = () => this.#requests.toggleTaskFlagged(id);
				const { flagged, flagged_set_by_user } = await toggleTo('flagged', !task.flagged, toggle);
				void keepPlace();
				this.#tasks.apply([id], { flagged, flagged_set_by_user });
			},
			'Could not change the flag on this task.',
			'Error toggling task flag:'
		);

	toggleCompleted = (task: Task) =>
		this.#attempt(
			task,
			async () => {
				const { id } = task;
				const toggle = () => this.#requests.toggleTaskCompleted(id);
				const { completed } = await toggleTo('completed', !task.completed, toggle);
				this.#tasks.apply([id], { completed });
			},
			task.completed ? 'Could not unarchive the task.' : 'Could not archive the task.',
			'Error toggling task completion:'
		);

	delete = (task: Task) =>
		this.#attempt(
			task,
			async () => {
				const { id } = task;
				const answer = await unlessMissing(this.#requests.deleteTask(id));
				console.log(
					answer?.deletion_requested ? `Asked to delete task ${id}` : `Deleted task ${id}`
				);
				this.#tasks.apply([id], null);
			},
			'Could not delete the task.',
			'Error deleting task:'
		);

	answerDeletion = (task: Task, approve: boolean) =>
		this.#attempt(
			task,
			async () => {
				const { id } = task;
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
