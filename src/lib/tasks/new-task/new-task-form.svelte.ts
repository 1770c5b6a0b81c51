import { createData } from '../../api/create-data.ts';
import { messageOf, UNANSWERED } from '../../api/refusal.ts';
import { Latest } from '../../latest.svelte.ts';
import { listProjects } from '../../organisation/project-requests.ts';
import { readTeams } from '../../organisation/team-requests.ts';
import { UnsentForm } from '../../unsent-form.svelte.ts';
import { fetchAssignees } from '../assignees.ts';
import { assignTask, taskMaker, updateTask } from '../requests.ts';
import type { Task } from '../task.ts';

const blank = {
	title: '',
	/** A day such as "2026-03-14", or empty */
	deadline: '',
	visibility: 'personal' as 'personal' | 'team',
	teamId: null as number | null,
	projectId: null as number | null,
	assigneeId: null as number | null,
	notes: '',
	/** The task, once it is made but couldn't be given to anybody yet */
	createdId: null as number | null
};

const createTask = taskMaker((task: Pick<Task, 'title'> & Partial<Task>) =>
	createData<Task>('/api/v1/tasks/', task)
);

/** A task whose answer was lost may be there, and must not be made twice. */
function failureText(failure: unknown): string {
	const isLost = failure instanceof Error && failure.cause instanceof DOMException;
	return isLost ? UNANSWERED : messageOf(failure, 'Failed to create task. Please try again.');
}

const backend = { listProjects, readTeams, fetchAssignees, createTask, updateTask, assignTask };

/** What is typed into the new-task dialog, and what there is to choose from. Made with its component. */
export class NewTaskForm {
	readonly projects;
	readonly teams;
	readonly members;
	readonly #form = new UnsentForm('unsent_new_task', blank);
	readonly #backend: typeof backend;

	constructor(requests = backend) {
		this.#backend = requests;
		this.projects = new Latest(() => requests.listProjects());
		this.teams = new Latest(() => requests.readTeams());
		this.members = new Latest(requests.fetchAssignees);
	}

	get fields() {
		return this.#form.fields;
	}
	get open() {
		return this.#form.open;
	}
	get busy() {
		return this.#form.saving.busy;
	}
	get error() {
		return this.#form.saving.error;
	}

	/** The team that comes with the chosen project. */
	get projectTeamId() {
		const { projectId } = this.fields;
		return this.projects.data?.find(({ id }) => id === projectId)?.team_id ?? null;
	}

	/** The team that will see the task. */
	get teamId() {
		const { visibility, teamId } = this.fields;
		return this.projectTeamId ?? (visibility === 'team' ? teamId : null);
	}

	get projectTeamName() {
		return this.teams.data?.find(({ id }) => id === this.projectTeamId)?.name ?? 'Team';
	}

	loadChoices() {
		this.projects.cancel([]);
		this.teams.cancel([]);
		void this.projects.load();
		void this.teams.load();
	}

	/** For every change of the team. */
	async loadMembers(teamId: number | null) {
		this.members.cancel([]);
		if (teamId === null) return;
		if (await this.members.load(teamId)) this.fields.assigneeId = this.#assigneeId;
		else if (this.members.error) console.error('Failed to load team members:', this.members.error);
	}

	/** Nobody, when whoever was chosen isn't in the team. */
	get #assigneeId() {
		const { assigneeId } = this.fields;
		return this.members.data?.some(({ id }) => id === assigneeId) ? assigneeId : null;
	}

	/** What was typed before stays. */
	begin(teamId: number | null, projectId: number | null) {
		if (!this.busy) {
			const { title, deadline, assigneeId, notes } = this.fields;
			const visibility = teamId === null ? 'personal' : 'team';
			this.#form.discard();
			this.#form.edit({ ...blank, teamId, projectId, visibility });
			Object.assign(this.fields, { title, deadline, assigneeId, notes });
		}
		this.#form.open = true;
		for (const list of [this.projects, this.teams]) if (list.error) void list.load();
	}

	/** Answers whether it is closed. What was typed waits for the next time, unless it is a task by now. */
	close(): boolean {
		if (this.busy) return false;
		if (this.fields.createdId === null) this.#form.open = false;
		else this.#form.discard();
		return true;
	}

	/** Answers the created task and whether all went well; nothing when there is none. */
	async create(): Promise<{ task: Task; done: boolean } | undefined> {
		if (this.busy) return;
		if (!this.fields.title.trim()) {
			this.#form.saving.fail('Title is required');
			return;
		}
		const assigneeId = this.#assigneeId;
		let task: Task | undefined;
		const done = await this.#form.send(async ({ title, deadline, notes, projectId, createdId }) => {
			const details = {
				title: title.trim(),
				description: notes || null,
				due_date: deadline ? `${deadline}T00:00:00.000Z` : null,
				// Left out, the backend takes the project's
				team_id: this.projectTeamId === null ? this.teamId : undefined,
				project_id: projectId
			};
			try {
				task =
					createdId === null
						? await this.#backend.createTask({
								...details,
								completed: false,
								priority: 'medium',
								flagged: false,
								user_notes: null
							})
						: await this.#backend.updateTask(createdId, details);
			} catch (failure) {
				console.error('Failed to create task:', failure);
				throw new Error(failureText(failure), { cause: failure });
			}
			if (assigneeId === null || !task.team_id) return true;
			try {
				task = await this.#backend.assignTask(task.id, assigneeId);
			} catch (failure) {
				console.error('Task created but assignment failed:', failure);
				// The next press mustn't make it again
				this.fields.createdId = task.id;
				const words = messageOf(failure, 'Please try again.');
				throw new Error(`Task created, but assigning it failed: ${words}`, { cause: failure });
			}
			return true;
		});
		return task && { task, done: !!done };
	}
}
