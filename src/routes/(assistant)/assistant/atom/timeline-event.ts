import type { LucideIcon } from '@lucide/svelte';
import FileText from '@lucide/svelte/icons/file-text';
import GitBranch from '@lucide/svelte/icons/git-branch';
import GitMerge from '@lucide/svelte/icons/git-merge';
import Package from '@lucide/svelte/icons/package';
import { path } from '#lib/api/path.ts';
import type { AtomTimelineEvent } from '#lib/assistant/atom-timeline.ts';
import { getAtomIcon } from '#lib/capture/atoms/atom-icons.ts';
import { Sparkles, Zap } from '#lib/ui/entity-styles.ts';

type Look = { icon: LucideIcon; color: string };

const unknown: Look = { icon: Sparkles, color: 'text-gray-400' };

const looks = new Map<string, Look>([
	['created', { icon: Sparkles, color: 'text-purple-400' }],
	['signal', { icon: Zap, color: 'text-yellow-400' }],
	['task_created', { icon: getAtomIcon('task'), color: 'text-green-400' }],
	['document_created', { icon: FileText, color: 'text-pink-400' }],
	['branch_created', { icon: GitBranch, color: 'text-orange-400' }],
	['branch_completed', { icon: GitMerge, color: 'text-emerald-400' }],
	['artifact_created', { icon: Package, color: 'text-cyan-400' }]
]);

export const eventLook = (type: string): Look => looks.get(type) ?? unknown;

type Words = {
	summary: string;
	/** What shows when the event is opened */
	details?: (string | undefined | false)[];
	/** Where a press leads instead */
	href?: string;
};

const quoted = (text?: string | null) => `"${text ?? ''}"`;

/** What an event says in its row. */
export function eventWords({ type, data }: AtomTimelineEvent): Words {
	switch (type) {
		case 'created':
			return { summary: `Captured as ${data.atom_type || 'atom'}`, details: [data.raw_capture] };
		case 'signal':
			return {
				summary: `Guide ${data.action ?? ''}: ${quoted(data.label || data.proposal_summary)}`,
				details: [data.proposal_summary]
			};
		case 'task_created':
			return {
				summary: `Task: ${quoted(data.title)}`,
				href: data.task_id ? path`/tasks/${data.task_id}` : undefined
			};
		case 'document_created':
			return {
				summary: `Document: ${quoted(data.title)}`,
				href: data.document_id ? path`/documents/${data.document_id}` : undefined
			};
		case 'branch_created':
			return { summary: `Branch: ${data.direction_label ?? ''}` };
		case 'branch_completed':
			return {
				summary: `Branch completed: ${data.direction_label ?? ''}`,
				details: [
					data.summary,
					!!data.tasks_created?.length && `Tasks: ${data.tasks_created.length}`,
					!!data.documents_created?.length && `Documents: ${data.documents_created.length}`
				]
			};
		case 'artifact_created':
			return {
				summary: `${data.artifact_type?.replaceAll('_', ' ') || 'Artifact'}: ${quoted(data.title)}`,
				details: [data.summary]
			};
		default:
			return { summary: type };
	}
}
