import { fetchTeams } from '#lib/organisation/team-requests.ts';
import type { Team } from '#lib/organisation/team.ts';
import { createTask } from '#lib/tasks/requests.ts';
import { createSaveState } from '#lib/ui/save-state.svelte.ts';

/** A task that follows from a meeting, while it is written. */
export class NewMeetingTask {
	title = $state('');
	description = $state('');
	priority = $state<'low' | 'medium' | 'high'>('medium');
	dueDate = $state('');
	/** Null for a private one */
	teamId = $state<number | null>(null);
	/** None while they are awaited */
	teams = $state.raw<Team[]>();
	readonly saving = createSaveState();

	#origin: string;
	#requests: { fetchTeams: typeof fetchTeams; createTask: typeof createTask };

	constructor(origin: string, teamId: number | null, requests = { fetchTeams, createTask }) {
		this.#origin = origin;
		this.teamId = teamId;
		this.#requests = requests;
	}

	async loadTeams(): Promise<void> {
		const teams = await this.#requests.fetchTeams();
		this.teams = teams;
		// Nobody sees a task whom the form doesn't name
		if (!teams.some(({ id }) => id === this.teamId)) this.teamId = null;
	}

	/** Answers whether there is a task now. */
	async create(): Promise<boolean> {
		if (this.saving.busy) return false;
		const title = this.title.trim();
		if (!title) {
			this.saving.fail('Title is required');
			return false;
		}
		this.saving.start();
		try {
			await this.#requests.createTask({
				title,
				description: this.description.trim() || 'No description provided',
				priority: this.priority,
				flagged: false,
				completed: false,
				due_date: this.dueDate || null,
				team_id: this.teamId,
				user_notes: `Created from meeting: ${this.#origin}`
			});
		} catch (error) {
			console.error('Error creating task:', error);
			this.saving.fail('Failed to create task. Please try again.');
			return false;
		}
		this.saving.reset();
		return true;
	}
}
