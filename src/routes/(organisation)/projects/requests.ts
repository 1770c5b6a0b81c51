import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path, query } from '#lib/api/path.ts';
import type { Project, ProjectInput } from '#lib/organisation/project.ts';
import { withReason } from '#lib/api/failures.ts';

type Wanted = { status?: string; include_archived?: boolean };

export const fetchProjects = async (wanted: Wanted): Promise<Project[]> =>
	listIn(
		await apiClient.get(`/api/v1/projects${query(wanted)}`, { failure: 'Failed to load projects' }),
		'projects'
	);

export const createProject = (input: ProjectInput) =>
	apiClient.post<Project>('/api/v1/projects', input, {
		failure: (_, { body }) => withReason('Failed to create project', body)
	});

export const fetchProject = (id: number) =>
	apiClient.get<Project>(path`/api/v1/projects/${id}`, { failure: 'Failed to load project' });

export type ProjectChanges = Partial<Pick<Project, 'name' | 'description' | 'status'>>;

export const updateProject = (id: number, changes: ProjectChanges) =>
	apiClient.patch<Partial<Project>>(path`/api/v1/projects/${id}`, changes, {
		failure: ({ status }, { body }) =>
			status === 403
				? 'You have view access to this project, so this change was not saved.'
				: withReason('Failed to update project', body)
	});
