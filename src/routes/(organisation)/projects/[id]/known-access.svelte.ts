import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { logged } from '#lib/api/failures.ts';
import { loadProjectAccess, type ProjectAccessView } from '#lib/organisation/project-access.ts';
import { effectiveRole } from '#lib/organisation/project-roles.ts';
import type { ProjectRole } from '#lib/organisation/project.ts';
import type { Team } from '#lib/organisation/team.ts';

/** Who may see a project. While that isn't known for sure, nothing is said about it. */
export class KnownAccess {
	/** The user's teams, which give the project's team its name */
	teams = $state.raw<Team[]>([]);
	/** Whether the first load has ended, one way or the other */
	ended = $state(false);
	error = $state('');
	#answer: Latest<ProjectAccessView | undefined>;

	constructor(id: number, load = loadProjectAccess) {
		this.#answer = new Latest(() => logged('loading project members', load(id)));
	}

	load = async () => {
		const answer = this.#answer;
		this.error = '';
		const loaded = await answer.load();
		if (!loaded && !answer.error) return;
		this.ended = true;
		if (loaded) return;
		this.error = "Couldn't load who has access";
		// What was true before may not be any more
		answer.data = undefined;
	};

	/** Missing before the first answer, and after a failure */
	get view() {
		return this.#answer.data;
	}
	get loading() {
		return this.#answer.loading;
	}

	get role(): ProjectRole | undefined {
		return this.view && effectiveRole(this.view.info, authStore.userId);
	}
	get sharedTeamId(): number | null {
		const { team_shared, team_id } = this.view?.info ?? {};
		return (team_shared && team_id) || null;
	}
	get teamName(): string {
		return this.teams.find(({ id }) => id === this.view?.info.team_id)?.name ?? '';
	}
}
