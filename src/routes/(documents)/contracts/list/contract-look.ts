import FileText from '@lucide/svelte/icons/file-text';
import { CONTRACT_TYPES } from '#lib/documents/contract-types.ts';
import type { Pill } from '#lib/ui/status-pills.ts';

const pills: Record<string, Pill> = {
	draft: { label: 'Draft', tone: 'neutral' },
	pending: { label: 'Pending', tone: 'attention' },
	active: { label: 'Active', tone: 'success' },
	completed: { label: 'Completed', tone: 'info' },
	terminated: { label: 'Terminated', tone: 'danger' }
};

export const statusOptions = [
	{ value: '', label: 'All Statuses' },
	...Object.entries(pills).map(([value, { label }]) => ({
		value,
		label: value === 'pending' ? 'Pending Review' : label
	}))
];

export const typeOptions = CONTRACT_TYPES.map(({ id, label }) => ({ value: id, label }));

/** The backend's word for what has no label here */
function derived(name: string): string {
	const words = name.replaceAll('_', ' ');
	return words.charAt(0).toUpperCase() + words.slice(1);
}

export const statusPill = (status?: string | null): Pill =>
	(Object.hasOwn(pills, status ?? '') && pills[status!]) || {
		label: derived(status || 'unknown'),
		tone: 'neutral'
	};

export function typeLook(type?: string | null) {
	const known = CONTRACT_TYPES.find(({ id }) => id === type);
	return known ?? { label: derived(type ?? ''), icon: FileText };
}
