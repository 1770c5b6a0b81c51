import type { AtomBranch, AtomDirection, BranchStatus } from './atom.ts';

const ACTIVE: BranchStatus[] = ['pending', 'in_progress', 'awaiting_input'];

/** Whether something may still come of it. */
export const isActive = ({ status }: AtomBranch) => ACTIVE.includes(status);

/** Stands for the work in a direction until the backend has begun it. */
export const provisionalBranch = (id: string, direction?: AtomDirection): AtomBranch => ({
	id: `temp-${id}`,
	direction_type: direction?.type ?? 'research',
	direction_label: direction?.label ?? '',
	status: 'pending',
	artifacts: [],
	tasks_created: [],
	entities_created: [],
	entities_linked: [],
	documents_created: [],
	created_at: new Date().toISOString()
});

export const isProvisional = ({ id }: AtomBranch) => String(id).startsWith('temp-');
