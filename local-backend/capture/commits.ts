import { Hono } from 'hono';
import * as v from 'valibot';
import type { AtomStatus, SuggestedAction } from '../../src/lib/capture/atoms/atom.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf } from '../request.ts';
import { addDocument, documentTable } from '../documents/documents.ts';
import { dateOf, dayCounter, dayNamed } from '../days.ts';
import { addTask, setCompleted, taskTable } from '../tasks/tasks.ts';
import { people } from '../world.ts';
import { ownAtom, type AtomRow } from './atoms.ts';
import { tasksIn } from './thoughts.ts';

type Details = {
	title?: string;
	/** As it was said: "tomorrow", "friday" */
	when?: string;
	tags?: string[];
	created_at?: string;
};

/** Makes a task that says which atom it came out of. */
export function makeTask(
	atom: AtomRow,
	{ title = atom.title, when, tags = [], ...rest }: Details = {}
) {
	const owner = people.get(atom.user_id)!;
	const day = when && dayNamed(when, dayCounter(owner)(rest.created_at ?? Date.now()));
	return addTask(owner, {
		...rest,
		title,
		due_date: typeof day === 'number' ? dateOf(day) : null,
		user_notes: tags.map((tag) => `#${tag}`).join(' ') || null,
		project_id: atom.project_id,
		priority: 'medium',
		ai_generated: true,
		source_trace: {
			kind: 'capture',
			label: atom.title,
			href: `/assistant?atom=${atom.id}`,
			occurred_at: atom.created_at,
			quote: atom.content,
			atom_id: atom.id
		}
	});
}

export const tasksOf = (atom: AtomRow) =>
	taskTable.list((task) => task.source_trace?.atom_id === atom.id);

export const documentsOf = (atom: AtomRow) =>
	documentTable.list((document) => document.spawned_from_atom_id === atom.id);

/** Makes a document of what was captured, once. */
export function makeNote(atom: AtomRow, text = atom.content) {
	const { id, title, project_id, user_id } = atom;
	const [earlier] = documentsOf(atom);
	if (earlier) return earlier;
	return addDocument(people.get(user_id)!, {
		title,
		content_markdown: text,
		project_id,
		spawned_from_atom_id: id
	});
}

type Outcome = { status: AtomStatus; label: string; task?: false };

const started: Outcome = { status: 'committed', label: 'Started' };

const outcomes: Record<string, Outcome> = {
	complete: { status: 'completed', label: 'Completed', task: false },
	schedule: { status: 'committed', label: 'Scheduled' },
	defer: { status: 'committed', label: 'Deferred' },
	task: { status: 'archived', label: 'Task created' },
	note: { status: 'archived', label: 'Note created', task: false },
	archive: { status: 'archived', label: 'Archived', task: false },
	dismiss: { status: 'archived', label: 'Dismissed', task: false }
};

/** Carries out a next step: an atom that is being worked has a task, and only one. */
export function commitAtom(
	atom: AtomRow,
	{ kind, args }: SuggestedAction,
	at = new Date().toISOString()
) {
	const outcome = outcomes[kind] ?? started;
	atom.status = outcome.status;
	atom.guide_outcome = { action: kind };
	atom.guide_outcome_label = outcome.label;
	atom.updated_at = at;
	if (args.note) atom.metadata = { ...atom.metadata, closing_note: args.note };

	const tasks = tasksOf(atom);
	if (kind === 'complete')
		for (const task of tasks) setCompleted(task, people.get(atom.user_id)!, true);
	if (kind === 'note') makeNote(atom);
	if (outcome.task !== false && !tasks.length) makeTask(atom, { when: args.when, created_at: at });
}

export const commits = new Hono<Signed>();

const commitBody = v.object({
	action: v.object({
		kind: v.pipe(v.string(), v.minLength(1)),
		label: v.optional(v.string(), ''),
		score: v.optional(v.number(), 1),
		args: v.optional(
			v.looseObject({ when: v.optional(v.string()), note: v.optional(v.string()) }),
			{}
		)
	})
});

commits.post('/api/v1/atoms/:id/commit', signedIn, async (c) => {
	const atom = ownAtom(c);
	commitAtom(atom, (await bodyOf(c, commitBody)).action);
	return c.json({ status: atom.status });
});

const splitBody = v.object({
	tags: v.optional(v.array(v.string()), []),
	archive_original: v.optional(v.boolean(), false)
});

commits.post('/api/v1/atoms/:id/split', signedIn, async (c) => {
	const atom = ownAtom(c);
	const { tags, archive_original } = await bodyOf(c, splitBody);
	// Who asks again hasn't heard the first answer
	const made = atom.status === 'archived' ? tasksOf(atom) : [];
	const tasks = made.length
		? made
		: tasksIn(atom.content || atom.title).map((title) => makeTask(atom, { title, tags }));
	if (archive_original) {
		atom.status = 'archived';
		atom.updated_at = new Date().toISOString();
	}
	return c.json({ task_ids: tasks.map((task) => task.id) });
});
