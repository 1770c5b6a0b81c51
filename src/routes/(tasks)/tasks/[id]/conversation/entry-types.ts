import type { FlowItemType } from '#lib/tasks/workflow.ts';

export const entryTypes: { value: FlowItemType; label: string }[] = [
	{ value: 'note', label: 'Note' },
	{ value: 'thought', label: 'Thought' },
	{ value: 'decision', label: 'Decision' },
	{ value: 'ai_suggestion', label: 'AI suggestion' },
	{ value: 'artifact', label: 'Artifact' },
	{ value: 'external_status', label: 'External' }
];

/** What people write themselves */
export const writableTypes = entryTypes.filter(({ value }) => value !== 'ai_suggestion');

export const allTypes = entryTypes.map(({ value }) => value);

export function filterLabel(selected: FlowItemType[]): string {
	const labels = entryTypes
		.filter(({ value }) => selected.includes(value))
		.map(({ label }) => label);
	if (labels.length === entryTypes.length) return 'All types';
	if (!labels.length) return 'No types';
	return labels.length > 2 ? `${labels[0]} +${labels.length - 1}` : labels.join(', ');
}
