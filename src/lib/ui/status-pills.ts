import type { PillTone } from './styles.ts';

export type Pill = { label: string; tone: PillTone };

const projectStatuses = new Map<string, Pill>([
	['active', { label: 'Active', tone: 'success' }],
	['on_hold', { label: 'On hold', tone: 'attention' }],
	['completed', { label: 'Completed', tone: 'info' }],
	['archived', { label: 'Archived', tone: 'neutral' }]
]);

export function projectStatusPill(status?: string | null): Pill {
	return projectStatuses.get(status ?? '') ?? { label: status || 'Unknown', tone: 'neutral' };
}

export const taskCompletionPills = {
	done: { label: 'Done', tone: 'success' },
	not_done: { label: 'Not done', tone: 'neutral' }
} satisfies Record<string, Pill>;
