import { messageOf } from '#lib/api/refusal.ts';
import { logged } from '#lib/api/failures.ts';
import { createTask } from '#lib/tasks/requests.ts';
import type { TaskPriority } from '#lib/tasks/task.ts';

const empty = { title: '', description: '', priority: 'medium' as TaskPriority };

/** The dialog that files a task under a project. It keeps what was typed until that is saved. */
export class NewTask {
	open = $state(false);
	creating = $state(false);
	error = $state('');
	fields = $state({ ...empty });
	#projectId: number;
	#oncreated: () => void;
	#send: typeof createTask;

	constructor(projectId: number, oncreated: () => void, send = createTask) {
		this.#projectId = projectId;
		this.#oncreated = oncreated;
		this.#send = send;
	}

	create = async () => {
		const { title, description, priority } = this.fields;
		if (!this.#projectId || !title.trim() || this.creating) return;
		this.creating = true;
		this.error = '';
		try {
			const task = {
				title: title.trim(),
				description: description.trim() || null,
				priority,
				project_id: this.#projectId
			};
			await logged('creating task', this.#send(task));
			this.fields = { ...empty };
			this.open = false;
			this.#oncreated();
		} catch (failure) {
			this.error = messageOf(failure, 'Failed to create task');
		} finally {
			this.creating = false;
		}
	};

	/** What is typed, as a text that can be kept */
	read = () =>
		this.fields.title || this.fields.description
			? JSON.stringify({ open: this.open, fields: this.fields })
			: '';

	resume = (text: string) => void Object.assign(this, JSON.parse(text));
}
