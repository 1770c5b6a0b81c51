import type { PillTone } from '#lib/ui/styles.ts';

export const REVIEW_STATUS_OPTIONS = [
	{ value: '', label: 'All assigned' },
	{ value: 'assigned', label: 'Ready' },
	{ value: 'in_review', label: 'In review' },
	{ value: 'awaiting_approval', label: 'Awaiting approval' },
	{ value: 'approved', label: 'Approved' }
];

const REVIEW_STATUS_TONES = new Map<string, PillTone>([
	['unassigned', 'neutral'],
	['assigned', 'info'],
	['in_review', 'attention'],
	['awaiting_approval', 'accent'],
	['approved', 'success']
]);

export const statusPill = (status: string) => ({
	label: REVIEW_STATUS_OPTIONS.find(({ value }) => value && value === status)?.label ?? status,
	tone: REVIEW_STATUS_TONES.get(status) ?? 'neutral'
});
