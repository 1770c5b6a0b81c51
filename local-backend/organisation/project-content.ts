/*
 * Gathers what is filed under a project, latest first, and builds the project's record from the
 * same lists, so that its counts agree with them. Just the tasks depend on who reads. Roles aren't
 * checked here, so callers must have settled access to the project first.
 */
import type { Project } from '../../src/lib/organisation/project.ts';
import { atomRecord, atomTable } from '../capture/atoms.ts';
import { documentSummary, documentTable } from '../documents/documents.ts';
import { meetingSummary, meetingTable } from '../meetings/meetings.ts';
import { taskRecord } from '../tasks/record.ts';
import { isListed, taskTable } from '../tasks/tasks.ts';
import type { Person } from '../world.ts';
import { teamOfProject, type ProjectRow } from './projects.ts';

const filedUnder =
	({ id }: { id: number }) =>
	({ project_id }: { project_id?: number | null }) =>
		project_id === id;

/**
 * Sorts the given array itself, so it needs one that nobody else relies on.
 */
const latestFirst = <Row>(rows: Row[], time: (row: Row) => string) =>
	rows.sort((a, b) => Date.parse(time(b)) - Date.parse(time(a)));

const tasksIn = (project: ProjectRow, reader: Person) =>
	latestFirst(
		taskTable.list(filedUnder(project)).filter((task) => isListed(reader, task)),
		(task) => task.created_at
	);

export const meetingsIn = (project: ProjectRow) =>
	latestFirst(meetingTable.list(filedUnder(project)), (meeting) => meeting.date);

export const documentsIn = (project: ProjectRow) =>
	latestFirst(documentTable.list(filedUnder(project)), (document) => document.updated_at);

/**
 * Archived atoms drop out here, and thereby from the list, the count and the last activity alike.
 */
export const atomsIn = (project: ProjectRow) =>
	latestFirst(
		atomTable.list(filedUnder(project)).filter((atom) => atom.status !== 'archived'),
		(atom) => atom.created_at
	);

/** The lists of a project by the last part of their address. */
export const contentOf: Record<string, (project: ProjectRow, reader: Person) => unknown[]> = {
	tasks: (project, reader) => tasksIn(project, reader).map(taskRecord),
	meetings: (project) => meetingsIn(project).map(meetingSummary),
	documents: (project) => documentsIn(project).map(documentSummary),
	atoms: (project) => atomsIn(project).map(atomRecord)
};

/** With the counts of what the reader finds in the lists */
export function projectRecord(project: ProjectRow, reader: Person): Project {
	// Takes the member list and the remembered status out, so that they don't reach the client
	// with the rest.
	const { members: _members, status_before_archive: _status, ...record } = project;
	const [tasks, meetings] = [tasksIn(project, reader), meetingsIn(project)];
	const [documents, atoms] = [documentsIn(project), atomsIn(project)];
	// The project's own time guarantees one entry. With none, Math.max would give -Infinity and
	// toISOString would throw for an empty project. Meetings count by the day they take place.
	const times = [
		project.updated_at,
		...[...tasks, ...documents, ...atoms].map((item) => item.updated_at),
		...meetings.map((meeting) => meeting.date)
	];
	return {
		...record,
		team_id: teamOfProject(project)?.id ?? null,
		task_count: tasks.length,
		open_task_count: tasks.filter((task) => !task.completed).length,
		meeting_count: meetings.length,
		document_count: documents.length,
		atom_count: atoms.length,
		last_activity_at: new Date(Math.max(...times.map((time) => Date.parse(time)))).toISOString()
	};
}
