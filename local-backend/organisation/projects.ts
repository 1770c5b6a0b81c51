import type { Project, ProjectRole } from '../../src/lib/organisation/project.ts';
import { refuse } from '../request.ts';
import { onNewOrganisation, Table, type Person } from '../world.ts';
import { isMember, teamsOf, teamTable } from './teams.ts';

export type ProjectRow = Pick<
	Project,
	'id' | 'name' | 'description' | 'color' | 'status' | 'is_archived' | 'team_id'
> & {
	/** What it returns to when it is restored */
	status_before_archive: string | null;
	/** Who was given access one by one */
	members: { user_id: number; role: ProjectRole }[];
	created_at: string;
	updated_at: string;
};

export const projectTable = new Table<ProjectRow>('projects');

export function addProject(
	owner: Person,
	details: Pick<ProjectRow, 'name'> & Partial<ProjectRow>
): ProjectRow {
	const now = new Date().toISOString();
	return projectTable.add({
		description: null,
		color: null,
		status: 'active',
		is_archived: false,
		status_before_archive: null,
		team_id: null,
		members: [{ user_id: owner.id, role: 'owner' }],
		created_at: now,
		updated_at: now,
		...details
	});
}

export function archive(project: ProjectRow) {
	if (project.is_archived) return;
	project.is_archived = true;
	project.status_before_archive = project.status;
	project.status = 'archived';
}

export function restore(project: ProjectRow) {
	if (!project.is_archived) return;
	project.is_archived = false;
	project.status = project.status_before_archive ?? 'active';
}

/** The team may have been deleted since. */
export const teamOfProject = ({ team_id }: ProjectRow) =>
	team_id === null ? undefined : teamTable.get(team_id);

/** An entry of one's own counts before what the team may do; without either, nothing is seen. */
export const roleIn = (project: ProjectRow, person: Person): ProjectRole | undefined =>
	project.members.find(({ user_id }) => user_id === person.id)?.role ??
	(isMember(person, teamOfProject(project)) ? 'editor' : undefined);

export const projectsOf = (person: Person) =>
	projectTable.list((project) => roleIn(project, person) !== undefined);

/** Whoever sees a project sees everything that is filed under it. */
export function seesProject(person: Person, id: number | null): boolean {
	const project = id === null ? undefined : projectTable.get(id);
	return project !== undefined && roleIn(project, person) !== undefined;
}

const refusals: Record<ProjectRole, string> = {
	viewer: '',
	editor: 'You can only view this project',
	owner: 'Only the owner of the project can do this'
};
const rank = Object.keys(refusals);

export function projectFor(person: Person, id: unknown, least: ProjectRole = 'viewer'): ProjectRow {
	const project = projectTable.get(Number(id));
	const role = project && roleIn(project, person);
	if (!role) return refuse(404, 'Project not found');
	if (rank.indexOf(role) < rank.indexOf(least)) return refuse(403, refusals[least]);
	return project;
}

/** The project that something new is to be filed under, which an archived one refuses. */
export function openProjectFor(person: Person, id: unknown): ProjectRow {
	const project = projectFor(person, id, 'editor');
	if (project.is_archived)
		refuse(409, 'This project is archived. Restore it before you change or add anything.');
	return project;
}

onNewOrganisation((founder) => {
	const [design] = teamsOf(founder);
	addProject(founder, {
		name: 'Autumn market stand',
		description: 'Two days, one tent, and far too few napkins.',
		color: '#0891b2',
		status: 'completed'
	});
	addProject(founder, {
		name: 'Printed menus',
		description: 'New paper, larger type, prices that last until spring.',
		color: '#d97706',
		status: 'on_hold'
	});
	addProject(founder, {
		name: 'Holm Coffee website',
		description: 'A new site for the coffee shop, ready when the second shop opens.',
		team_id: design!.id
	});
});

/** The shared one, which the samples of other subjects are filed under. */
export const sampleProject = (founder: Person) =>
	projectsOf(founder).find((project) => project.team_id !== null)!;
