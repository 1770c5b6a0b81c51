import type { Project } from '#lib/organisation/project.ts';
import { daysBetween } from '#lib/tasks/due.ts';
import { sourceTime, type SourceTrace, type Task } from '#lib/tasks/task.ts';
import { formatTime, parseTime } from '#lib/time.ts';

export const taskGroupOptions = [
	{ value: 'source', label: 'Meeting', rule: 'Where it came from.' },
	{ value: 'project', label: 'Project', rule: 'Only 49% of your tasks have a project.' },
	{ value: 'age', label: 'Age', rule: 'How long ago you agreed to it.' },
	{ value: 'none', label: 'None', rule: 'One flat list.' }
] as const;

export type TaskGrouping = (typeof taskGroupOptions)[number]['value'];

export type TaskGroup = {
	key: string;
	label: string;
	sublabel?: string;
	/** Whether its tasks can be selected together */
	selectable: boolean;
	/** In the order of the list */
	tasks: Task[];
};

type NamedProject = Pick<Project, 'id' | 'name'>;
type Heading = Pick<TaskGroup, 'key' | 'label' | 'sublabel'>;

/** Fewer tasks of a meeting don't make a group of their own. */
const OWN_GROUP = 3;

/** The group of the meeting that a task comes from. */
export function meetingKey(trace: SourceTrace | null | undefined): string | undefined {
	const id = trace?.kind === 'meeting' ? (trace.meeting_id ?? trace.media_document_id) : null;
	return id == null ? undefined : `meeting:${id}`;
}

const projectHeading = (id: number, names: Map<number, string>): Heading => ({
	key: `project:${id}`,
	label: names.get(id) || 'Unnamed project'
});

const namesOf = (projects: NamedProject[]) => new Map(projects.map(({ id, name }) => [id, name]));

/** The groups in the order in which their first tasks stand. */
function gather(tasks: Task[], headingOf: (task: Task) => Heading): TaskGroup[] {
	const groups = new Map<string, TaskGroup>();
	for (const task of tasks) {
		const heading = headingOf(task);
		const group = groups.get(heading.key);
		if (group) group.tasks.push(task);
		else groups.set(heading.key, { ...heading, selectable: true, tasks: [task] });
	}
	return [...groups.values()];
}

const largestFirst = (a: TaskGroup, b: TaskGroup) => b.tasks.length - a.tasks.length;

const occurredAt = ({ tasks: [first] }: TaskGroup) =>
	parseTime(first!.source_trace?.occurred_at)?.getTime() ?? 0;

function groupBySource(tasks: Task[], projects: NamedProject[]): TaskGroup[] {
	const names = namesOf(projects);
	const groups = gather(tasks, ({ source_trace: trace, project_id }) => {
		const source = (otherwise: string) => ({
			label: trace!.label?.trim() || otherwise,
			sublabel: formatTime(trace!.occurred_at, 'date') || undefined
		});
		const meeting = meetingKey(trace);
		if (meeting) return { key: meeting, ...source('Untitled meeting') };
		if (names.size && project_id != null) return projectHeading(project_id, names);
		if (trace?.kind === 'capture' && trace.atom_id != null)
			return { key: `capture:${trace.atom_id}`, ...source('Quick capture') };
		return {
			key: 'nosource',
			label: 'Typed by hand, no source',
			sublabel: 'No meeting, capture or project behind these'
		};
	});
	const of = (kind: string) => groups.filter(({ key }) => key.startsWith(kind));
	const meetings = of('meeting:').sort((a, b) => occurredAt(b) - occurredAt(a));
	const small = meetings.filter((group) => group.tasks.length < OWN_GROUP);
	const others: TaskGroup = {
		key: 'meeting-misc',
		label: 'Other meetings',
		sublabel: `${small.length} meetings with one or two tasks each`,
		selectable: false,
		tasks: small.flatMap((group) => group.tasks)
	};
	return [
		...meetings.filter((group) => group.tasks.length >= OWN_GROUP),
		...(small.length ? [others] : []),
		...of('project:').sort(largestFirst),
		...of('capture:').sort(largestFirst),
		...of('nosource')
	];
}

function groupByProject(tasks: Task[], projects: NamedProject[]): TaskGroup[] {
	const names = namesOf(projects);
	const none = { key: 'project:none', label: 'No project' };
	const groups = gather(tasks, ({ project_id }) =>
		project_id == null ? none : projectHeading(project_id, names)
	);
	return [
		...groups.filter(({ key }) => key !== none.key).sort(largestFirst),
		...groups.filter(({ key }) => key === none.key)
	];
}

const ageBuckets = [
	{ key: 'age:thisweek', label: 'This week', from: 0, to: 7 },
	{ key: 'age:lastweek', label: 'Last week', from: 8, to: 14 },
	{ key: 'age:2to4weeks', label: '2–4 weeks', from: 15, to: 30 },
	{ key: 'age:1to3months', label: '1–3 months', from: 31, to: 90 },
	{ key: 'age:older', label: 'Older', from: 91, to: Infinity }
];

function groupByAge(tasks: Task[], now: Date): TaskGroup[] {
	const daysAgo = (days: number) =>
		formatTime(new Date(now.getFullYear(), now.getMonth(), now.getDate() - days), 'day');
	const headings = ageBuckets.map(({ key, label, from, to }) => ({
		key,
		label,
		sublabel: to === Infinity ? `Before ${daysAgo(from)}` : `${daysAgo(to)} – ${daysAgo(from)}`
	}));
	const groups = gather(tasks, (task) => {
		const age = Math.max(0, daysBetween(sourceTime(task), now));
		return headings[ageBuckets.findIndex(({ to }) => age <= to)]!;
	});
	return headings.flatMap(({ key }) => groups.filter((group) => group.key === key));
}

export function buildTaskGroups(
	tasks: Task[],
	grouping: TaskGrouping,
	projects: NamedProject[],
	now: Date
): TaskGroup[] {
	if (grouping === 'source') return groupBySource(tasks, projects);
	if (grouping === 'project') return groupByProject(tasks, projects);
	return grouping === 'age' ? groupByAge(tasks, now) : [];
}
