import { Hono } from 'hono';
import type { AtomTimeline, AtomTimelineEvent } from '../../src/lib/assistant/atom-timeline.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { ownAtom, type AtomRow } from './atoms.ts';
import { branchesOf, type BranchRow } from './branches.ts';
import { documentsOf, tasksOf } from './commits.ts';
import { offeredTo } from './directions.ts';

function offer(atom: AtomRow): AtomTimelineEvent[] {
	const { directions, offered_at } = offeredTo(atom) ?? {};
	if (!offered_at || !directions?.length) return [];
	const started = new Set(branchesOf(atom).map((branch) => branch.direction_type));
	const data = {
		domain: 'directions',
		directions: directions.map(({ type, label }) => ({ type, label, branched: started.has(type) })),
		directions_count: directions.length
	};
	return [{ type: 'signal', timestamp: offered_at, data }];
}

/** The next step that was taken last. */
function outcome(atom: AtomRow): AtomTimelineEvent[] {
	const { guide_outcome, guide_outcome_label: label, metadata, updated_at } = atom;
	if (!guide_outcome) return [];
	const data = {
		action: guide_outcome.action,
		label: label ?? '',
		proposal_summary: String(metadata?.closing_note ?? '')
	};
	return [{ type: 'signal', timestamp: updated_at, data }];
}

function workOn(branch: BranchRow): AtomTimelineEvent[] {
	const { direction_label, summary, tasks_created, documents_created, artifacts } = branch;
	const { created_at, completed_at } = branch;
	const begun = {
		type: 'branch_created',
		timestamp: created_at,
		data: { direction_label }
	} as const;
	if (!completed_at) return [begun];
	return [
		begun,
		...artifacts.map(({ title, summary = '' }): AtomTimelineEvent => ({
			type: 'artifact_created',
			timestamp: completed_at,
			data: { artifact_type: 'notes', title, summary }
		})),
		{
			type: 'branch_completed',
			timestamp: completed_at,
			data: { direction_label, summary: summary ?? '', tasks_created, documents_created }
		}
	];
}

export const timeline = new Hono<Signed>();

/** What happened to an atom, from its capture on. */
timeline.get('/api/v1/atoms/:id/timeline', signedIn, (c) => {
	const atom = ownAtom(c);
	const { atom_type, content, title } = atom;
	const events: AtomTimelineEvent[] = [
		{
			type: 'created',
			timestamp: atom.created_at,
			data: { atom_type, raw_capture: content || title }
		},
		...offer(atom),
		...outcome(atom),
		...tasksOf(atom).map((task): AtomTimelineEvent => ({
			type: 'task_created',
			timestamp: task.created_at,
			data: {
				title: task.title,
				task_id: task.id,
				status: task.completed ? 'completed' : 'pending'
			}
		})),
		...documentsOf(atom).map((document): AtomTimelineEvent => ({
			type: 'document_created',
			timestamp: document.created_at,
			data: { title: document.title, document_id: document.id }
		})),
		...branchesOf(atom).flatMap(workOn)
	];
	events.sort((a, b) => Date.parse(a.timestamp) - Date.parse(b.timestamp));
	return c.json({ events } satisfies AtomTimeline);
});
