import type { PillTone } from '#lib/ui/styles.ts';

export const DECISION_STATUSES = ['exploring', 'deciding', 'decided'] as const;

/** A choice that came up in the user's meetings or captures. */
export type Decision = {
	id: number | string;
	title: string;
	/** How far it has come: one of `DECISION_STATUSES` */
	status: string;
	risk_level?: string | null;
	updated_at?: string | null;
};

/** Something that moved a decision. */
export type DecisionEvent = {
	type: string;
	at?: string | null;
	source_type?: string | null;
	source_id?: number | string | null;
	/** The passage that named the decision */
	excerpt?: string | null;
	payload?: unknown;
};

const pills: Record<string, { label: string; tone: PillTone }> = {
	decided: { label: 'Decided', tone: 'success' },
	deciding: { label: 'Deciding', tone: 'attention' },
	exploring: { label: 'Exploring', tone: 'neutral' }
};

export const decisionStatusPill = (status: string): { label: string; tone: PillTone } =>
	pills[status] ?? { label: status || 'Unknown', tone: 'neutral' };
