import type { Pill } from '../../ui/status-pills.ts';

const ready: Pill = { label: 'Ready', tone: 'success' };
const processing: Pill = { label: 'Processing', tone: 'info' };
const failed: Pill = { label: 'Failed', tone: 'danger' };

const pills = new Map<string, Pill>([
	['completed', ready],
	['summarized', ready],
	['ready', ready],
	['scheduled', { label: 'Scheduled', tone: 'neutral' }],
	['in_progress', { label: 'Meeting in progress', tone: 'info' }],
	['awaiting_recording', { label: 'No recording yet', tone: 'attention' }],
	['uploaded', { label: 'Queued for processing', tone: 'info' }],
	['processing', processing],
	['transcribed', processing],
	['failed', failed],
	['error', failed],
	['cancelled', { label: 'Cancelled', tone: 'neutral' }]
]);

export const meetingStatusPill = (status?: string | null): Pill =>
	pills.get(status?.trim().toLowerCase() ?? '') ?? { label: 'Not ready yet', tone: 'attention' };
