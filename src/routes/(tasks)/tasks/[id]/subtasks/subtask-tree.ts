import type { ChecklistItem, ChecklistStatus } from '#lib/tasks/workflow.ts';

export const statusOptions: { value: ChecklistStatus; label: string }[] = [
	{ value: 'open', label: 'Open' },
	{ value: 'in_progress', label: 'In progress' },
	{ value: 'blocked', label: 'Blocked' },
	{ value: 'waiting', label: 'Waiting' },
	{ value: 'done', label: 'Done' },
	{ value: 'abandoned', label: 'Abandoned' }
];

export type SubtaskNode = { item: ChecklistItem; children: SubtaskNode[] };

/** A subtask whose parent isn't there stands at the top. */
export function buildSubtaskTree(items: ChecklistItem[]): SubtaskNode[] {
	const sorted = items.toSorted((a, b) => (a.sort_order ?? 0) - (b.sort_order ?? 0));
	const nodes = new Map(sorted.map((item) => [item.id, { item, children: [] as SubtaskNode[] }]));
	const top: SubtaskNode[] = [];
	for (const node of nodes.values())
		(nodes.get(node.item.parent_id ?? NaN)?.children ?? top).push(node);
	return top;
}
