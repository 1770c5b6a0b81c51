import { ConnectionError, messageOf } from '#lib/api/refusal.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';
import { logged } from '#lib/api/failures.ts';
import { makeOnce } from '#lib/make-once.ts';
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

type Requests = Pick<typeof projectRequests, 'fetchProjects' | 'createProject'>;

const NOTICE_MS = 6000;

export class ProjectList {
	filter = $state<StatusFilter>('all');
	loading = $state(true);
	/** What the last load failed with */
	error = $state('');
	/** The project that was just made */
	created = $state.raw<Project>();
	#list = $state.raw(new OptimisticList<Project>());
	#requests: Requests;
	#create: (input: ProjectInput) => Promise<Project>;

	constructor(requests: Requests = projectRequests) {
		this.#requests = requests;
		this.#create = makeOnce('project', requests.createProject, async (input) => {
			const fields = Object.entries(input) as [keyof ProjectInput, string | null][];
			const projects = await requests.fetchProjects({});
			return projects.find((project) => fields.every(([name, value]) => project[name] === value));
		});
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

	async create(input: ProjectInput): Promise<Project> {
		try {
			const project = await logged('creating project', this.#create(input));
			this.#list.add(project);
			this.created = project;
			setTimeout(() => (this.created = undefined), NOTICE_MS);
			return project;
		} catch (failure) {
			// It may have been made, and then it shows behind the form
			if (failure instanceof ConnectionError) void this.load();
			throw failure;
		}
	}
}
