import { listIn } from '#lib/api/list.ts';
import { fetchFromBackend } from '#lib/api/named.ts';
import { query } from '#lib/api/path.ts';
import type { Project } from '#lib/organisation/project.ts';
import type { Task } from '#lib/tasks/task.ts';

/** The user's own, all that they can see, or those of one team */
export type Scope = 'private' | 'all' | `team:${number}`;
export type Status = 'active' | 'all' | 'completed';

/** What the backend chooses by; all other filters work on its answer. */
export type Wanted = { scope: Scope; status: Status; flagged: boolean };

export const teamIdOf = (scope: Scope) =>
	scope.startsWith('team:') ? Number(scope.slice('team:'.length)) : null;

export async function fetchScopedTasks({ scope, status, flagged }: Wanted): Promise<Task[]> {
	const wanted = query({
		team_id: teamIdOf(scope),
		private_only: scope === 'private' || null,
		flagged: flagged || null,
		completed: status === 'all' ? null : status === 'completed'
	});
	return listIn(await fetchFromBackend(`api/v1/tasks/${wanted}`));
}

export const fetchProjects = async (): Promise<Project[]> =>
	listIn(await fetchFromBackend('api/v1/projects/'), 'projects');
