import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path } from '#lib/api/path.ts';
import type { Atom } from '#lib/capture/atoms/atom.ts';
import type { Document } from '#lib/documents/document.ts';
import type { Meeting } from '#lib/meetings/meeting.ts';
import type { Project } from '#lib/organisation/project.ts';
import { dueTime } from '#lib/tasks/due.ts';
import type { Task } from '#lib/tasks/task.ts';
import { formatTime } from '#lib/time.ts';
import { taskCompletionPills, type Pill } from '#lib/ui/status-pills.ts';

/** Something that is filed under a project, as its list shows it. */
export type ContentItem = {
	id: number | string;
	title: string;
	text?: string | null;
	note?: string;
	pills?: Pill[];
	/** Missing for what has no page of its own */
	href?: string;
};

export type ContentTab = {
	label: string;
	noun: string;
	count: (project: Project) => number;
	empty: { title: string; description: string };
};

export const contentTabs = {
	tasks: {
		label: 'Tasks',
		noun: 'tasks',
		count: (project) => project.task_count,
		empty: {
			title: 'No tasks linked to this project yet',
			description: 'Tasks filed under this project are collected here.'
		}
	},
	meetings: {
		label: 'Meetings',
		noun: 'meetings',
		count: (project) => project.meeting_count,
		empty: {
			title: 'No meetings linked to this project yet',
			description: 'A meeting filed under this project shows up here with its notes and signals.'
		}
	},
	documents: {
		label: 'Documents',
		noun: 'documents',
		count: (project) => project.document_count,
		empty: {
			title: 'No documents linked to this project yet',
			description: 'Documents filed under this project are collected here.'
		}
	},
	atoms: {
		label: 'Atoms',
		noun: 'atoms',
		count: (project) => project.atom_count,
		empty: {
			title: 'No atoms linked to this project yet',
			description:
				'An atom is a quick voice or text capture that has not been processed into a task, meeting or document yet.'
		}
	}
} satisfies Record<string, ContentTab>;

export type ContentKind = keyof typeof contentTabs;

/** "Due 5 Mar 2026", or nothing without a day to tell */
const dated = (word: string, time?: Date | string | null) => {
	const day = formatTime(time, 'date');
	return day && `${word} ${day}`;
};

const taskItem = ({ id, title, completed, description, due_date }: Task): ContentItem => ({
	id,
	title: title || 'Untitled task',
	text: description,
	note: dated('Due', dueTime(due_date)),
	pills: [taskCompletionPills[completed ? 'done' : 'not_done']],
	href: path`/tasks/${id}`
});

const meetingItem = ({ id, name, description, date }: Meeting): ContentItem => ({
	id,
	title: name || 'Meeting',
	text: description,
	note: formatTime(date, 'date'),
	href: path`/meeting/${id}`
});

const documentItem = (document: Document): ContentItem => ({
	id: document.id,
	title: document.title || document.name || 'Untitled document',
	text: document.description,
	note: dated('Updated', document.updated_at),
	href: path`/documents/${document.id}`
});

const atomItem = ({ id, title, content, atom_type }: Atom): ContentItem => ({
	id,
	title: title || 'Untitled atom',
	text: content,
	note: atom_type
});

/** Everything that is filed under a project, or nothing: a part of it would look like all. */
export async function fetchContent(id: number): Promise<Record<ContentKind, ContentItem[]>> {
	async function items<Record>(kind: ContentKind, item: (record: Record) => ContentItem) {
		const answer = await apiClient.get(path`/api/v1/projects/${id}/${kind}`, {
			failure: "Failed to load this project's content"
		});
		return listIn<Record>(answer).map(item);
	}
	const [tasks, meetings, documents, atoms] = await Promise.all([
		items('tasks', taskItem),
		items('meetings', meetingItem),
		items('documents', documentItem),
		items('atoms', atomItem)
	]);
	return { tasks, meetings, documents, atoms };
}
