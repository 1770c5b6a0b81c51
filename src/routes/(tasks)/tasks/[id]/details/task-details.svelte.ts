import { messageOf } from '#lib/api/refusal.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { listProjects } from '#lib/organisation/project-requests.ts';
import { readTeams } from '#lib/organisation/team-requests.ts';
import { fetchAssignees } from '#lib/tasks/assignees.ts';
import { assignTask, updateTask } from '#lib/tasks/requests.ts';
import type { Task, TaskPriority } from '#lib/tasks/task.ts';
import { track } from '#lib/tracker.ts';
import { createSaveState } from '#lib/ui/messages/save-state.svelte.ts';
import type { OpenTask } from '../open-task.svelte.ts';

const backend = { listProjects, readTeams, fetchAssignees, assignTask, updateTask };

type Failure = Parameters<OpenTask['during']>[1];

type Texts = { title: string; notes: string };

export const textsOf = ({ title, description }: Task): Texts => ({
	title: title ?? '',
	notes: description ?? ''
});

/** The fields of the task, and what there is to choose from. */
export class TaskDetails {
	readonly saving = createSaveState();
	membersMessage = $state('');
	readonly teams;
	readonly projects;
	readonly members;
	#open: OpenTask;
	#backend: typeof backend;
	/** What was chosen and is being saved */
	#chosen = $state.raw<Partial<Task>>({});

	constructor(open: OpenTask, requests = backend) {
		this.#open = open;
		this.#backend = requests;
		this.teams = new Latest(() => requests.readTeams(), []);
		this.projects = new Latest(() => requests.listProjects(), []);
		this.members = new Latest(requests.fetchAssignees, []);
	}

	/** The task with what was chosen */
	get shown(): Task {
		return { ...this.#open.task, ...this.#chosen };
	}

	loadChoices() {
		void this.teams.load();
		void this.projects.load();
	}

	/** For every team that the task is shared with. */
	async loadMembers(teamId: number | null) {
		this.members.cancel([]);
		this.membersMessage = '';
		if (teamId === null || (await this.members.load(teamId)) || !this.members.error) return;
		console.error("Failed to load the team's members:", this.members.error);
		this.membersMessage = "Could not load this team's members.";
	}

	/** Only what is changed goes out: the rest may have changed elsewhere since it was read. */
	#save(change: Partial<Task>, failure: Failure, send = this.#backend.updateTask) {
		const { id, changes } = this.#open;
		return this.#open.during(
			() => changes.take('task', async () => this.#open.setTask(await send(id, change))),
			failure
		);
	}

	/** Shows a choice at once, until the task has it or the backend has refused it. */
	async #choose(event: string, choice: Partial<Task>, failure: Failure, send?: typeof updateTask) {
		this.#chosen = choice;
		this.saving.start();
		const isSaved = await this.#save(choice, failure, send);
		this.#chosen = {};
		if (!isSaved) return this.saving.reset();
		this.saving.succeed();
		track(event, choice);
	}

	shareWith = (team_id: number | null) =>
		this.#choose('task_team_update', { team_id }, 'Could not change who this task is shared with.');

	assign = (userId: number | null) => {
		this.membersMessage = '';
		return this.#choose(
			'task_assignee_update',
			{ assigned_to_user_id: userId },
			(problem) =>
				this.#open.fail(
					messageOf(problem, 'Failed to update the assignee'),
					(message) => (this.membersMessage = message)
				),
			(id) => this.#backend.assignTask(id, userId)
		);
	};

	moveTo = (project_id: number | null) =>
		this.#choose('task_project_update', { project_id }, "Could not change this task's project.");

	prioritise = (priority: TaskPriority) =>
		this.#choose('task_priority_update', { priority }, "Could not change this task's priority.");

	async setDueDate(due_date: string | null) {
		const isSaved = await this.#save({ due_date }, 'Failed to update task due date');
		if (isSaved) track('task_due_date_update', { due_date });
	}

	/** Answers whether they are saved. `before` is what the editor was opened with. */
	async describe(fields: Texts, before: Texts) {
		const [title, description] = [fields.title.trim(), fields.notes.trim()];
		if (!title || this.#open.busy) return false;
		const change = {
			...(fields.title !== before.title && { title }),
			...(fields.notes !== before.notes && { description })
		};
		const isSaved = await this.#save(change, 'Failed to update task details');
		if (isSaved) track('task_edit', {});
		return isSaved;
	}
}
