import { SvelteMap } from 'svelte/reactivity';
import type { Team } from '#lib/organisation/team.ts';
import { fetchAssignees, type Assignee } from '#lib/tasks/assignees.ts';
import type { Task } from '#lib/tasks/task.ts';
import { cleanText } from './clean-text.ts';
import type { Choice, ChoiceGroup } from './rows/RowSelect.svelte';

export const assigneeValue = (teamId: number | null, userId: number | null) =>
	teamId === null || userId === null ? '' : `${teamId}:${userId}`;

/** Whom a task can be given to, and with which teams it can be shared. */
export class Sharing {
	readonly me: number;
	#teams = $state.raw<Team[]>([]);
	#rosters = new SvelteMap<number, Assignee[]>();
	#fetchAssignees;

	constructor(me: number, requests = { fetchAssignees }) {
		this.me = me;
		this.#fetchAssignees = requests.fetchAssignees;
	}

	/** The people of each team turn up as soon as they are known. */
	async load(teams: Team[]) {
		this.#teams = teams;
		await Promise.all(
			teams.map(async ({ id }) => {
				try {
					this.#rosters.set(id, await this.#fetchAssignees(id));
				} catch (error) {
					console.error(`Failed to load members for team ${id}:`, error);
				}
			})
		);
	}

	readonly teamChoices: Choice[] = $derived(
		this.#teams.map(({ id, name }) => ({ value: String(id), label: cleanText(name) }))
	);

	#people: (ChoiceGroup & { teamId: number })[] = $derived(
		this.#teams.flatMap(({ id: teamId, name }) => {
			const members = this.#rosters.get(teamId);
			if (!members?.length) return [];
			const choices = members.map(({ id, name }) => ({
				value: assigneeValue(teamId, id),
				label: id === this.me ? 'You' : cleanText(name)
			}));
			return { teamId, label: cleanText(name), choices };
		})
	);

	/** The people of the task's team; everybody when it has none. */
	peopleFor({ team_id }: Task): ChoiceGroup[] {
		if (team_id == null) return this.#people;
		return this.#people.filter(({ teamId }) => teamId === team_id);
	}

	assigneeName({ assigned_to_user_id: id, assigned_to_name: name }: Task): string {
		if (id == null) return 'Unassigned';
		return id === this.me ? 'You' : cleanText(name) || `User ${id}`;
	}
}
