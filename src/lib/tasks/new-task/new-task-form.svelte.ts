import { createData } from '../../api/create-data.ts';
import { messageOf } from '../../api/refusal.ts';
import { Latest } from '../../latest.svelte.ts';
import { listProjects } from '../../organisation/project-requests.ts';
import { fetchTeams } from '../../organisation/team-requests.ts';
import { fetchAssignees } from '../assignees.ts';
import { assignTask } from '../requests.ts';
import type { Task } from '../task.ts';

const empty = {
	title: '',
	/** A day such as "2026-03-14", or empty */
	deadline: '',
	visibility: 'personal' as 'personal' | 'team',
	teamId: null as number | null,
	projectId: null as number | null,
	assigneeId: null as number | null,
	notes: ''
};

const createTask = (body: Record<string, unknown>) => createData<Task>('/api/v1/tasks/', body);

const backend = { listProjects, fetchTeams, fetchAssignees, createTask, assignTask };

/** What is typed into the new-task dialog, and what there is to choose from. */
export class NewTaskForm {
	fields = $state({ ...empty });
	error = $state('');
	busy = $state(false);
	readonly projects;
	readonly teams;
	readonly members;
	#backend: typeof backend;

	constructor(requests = backend) {
		this.#backend = requests;
		this.projects = new Latest(() => requests.listProjects());
		this.teams = new Latest(() => requests.fetchTeams());
		this.members = new Latest(requests.fetchAssignees);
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
		if (teamId === null) this.fields.assigneeId = null;
		else if (await this.members.load(teamId)) this.fields.assigneeId = this.#assigneeId;
		else if (this.members.error) {
			console.error('Failed to load team members:', this.members.error);
			this.fields.assigneeId = null;
		}
	}

	/** Nobody, when whoever was chosen isn't in the team. */
	get #assigneeId() {
		const { assigneeId } = this.fields;
		return this.members.data?.some(({ id }) => id === assigneeId) ? assigneeId : null;
	}

	/** What was typed before stays. */
	begin(teamId: number | null, projectId: number | null) {
		Object.assign(this.fields, {
			projectId,
			teamId,
			visibility: teamId === null ? 'personal' : 'team'
		});
	}

	/** Answers the created task and whether all went well; nothing when there is none. */
	async create(): Promise<{ task: Task; done: boolean } | undefined> {
		if (this.busy) return;
		const { title, deadline, notes, projectId } = this.fields;
		const assigneeId = this.#assigneeId;
		if (!title.trim()) {
			this.error = 'Title is required';
			return;
		}
		this.busy = true;
		this.error = '';
		let task: Task | undefined;
		try {
			task = await this.#backend.createTask({
				title: title.trim(),
				description: notes || null,
				due_date: deadline ? `${deadline}T00:00:00.000Z` : null,
				completed: false,
				priority: 'medium',
				flagged: false,
				user_notes: null,
				// Left out, the backend takes the project's
				team_id: this.projectTeamId === null ? this.teamId : undefined,
				project_id: projectId
			});
			if (assigneeId !== null && task.team_id)
				task = await this.#backend.assignTask(task.id, assigneeId);
			this.fields = { ...empty };
			return { task, done: true };
		} catch (failure) {
			const words = messageOf(failure, '');
			if (task) {
				console.error('Task created but assignment failed:', failure);
				this.error = `Task created, but assigning it failed: ${words || 'Please try again.'}`;
				return { task, done: false };
			}
			console.error('Failed to create task:', failure);
			this.error = words || 'Failed to create task. Please try again.';
		} finally {
			this.busy = false;
		}
	}
}
