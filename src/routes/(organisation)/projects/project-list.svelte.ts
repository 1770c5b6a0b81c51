import { messageOf } from '#lib/api/refusal.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';
import { logged } from '#lib/api/failures.ts';
import type { Project, ProjectInput } from '#lib/organisation/project.ts';
import * as projectRequests from './requests.ts';

export const statusFilters = {
	all: { label: 'All', wanted: {} },
	active: { label: 'Active', wanted: { status: 'active' } },
	on_hold: { label: 'On Hold', wanted: { status: 'on_hold' } },
	completed: { label: 'Completed', wanted: { status: 'completed' } },
	archived: { label: 'Archived', wanted: { status: 'archived', include_archived: true } }
};
export type StatusFilter = keyof typeof statusFilters;

const NOTICE_MS = 6000;

export class ProjectList {
	filter = $state<StatusFilter>('all');
	loading = $state(true);
	/** What the last load or creation failed with */
	error = $state('');
	/** The project that was just made */
	created = $state.raw<Project>();
	#list = $state.raw(new OptimisticList<Project>());
	#requests: Pick<typeof projectRequests, 'fetchProjects' | 'createProject'>;

	constructor(
		requests: Pick<typeof projectRequests, 'fetchProjects' | 'createProject'> = projectRequests
	) {
		this.#requests = requests;
	}

	get projects() {
		return this.#list.shown;
	}

	load = async () => {
		// A list for each load: what answers an earlier one changes only what is no longer shown
		const list = new OptimisticList<Project>();
		list.saved = this.projects;
		this.#list = list;
		this.loading = true;
		this.error = '';
		const request = this.#requests.fetchProjects(statusFilters[this.filter].wanted);
		try {
			await list.load(async () => {
				list.saved = await logged('loading projects', request);
			});
		} catch (failure) {
			if (list === this.#list) this.error = messageOf(failure, 'Failed to load projects');
		}
		if (list === this.#list) this.loading = false;
	};

	/** Answers whether it was made. */
	async create(input: ProjectInput): Promise<boolean> {
		this.error = '';
		try {
			const project = await logged('creating project', this.#requests.createProject(input));
			this.#list.add(project);
			this.created = project;
			setTimeout(() => (this.created = undefined), NOTICE_MS);
			return true;
		} catch (failure) {
			this.error = messageOf(failure, 'Failed to create project');
			return false;
		}
	}
}
