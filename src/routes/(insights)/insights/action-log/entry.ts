export const ACTION_LOG_DOMAINS = ['guide', 'decision', 'cleanup', 'automation'] as const;
export type ActionLogDomain = (typeof ACTION_LOG_DOMAINS)[number];

/** Something that the system did with the user's data. */
export type ActionLogEntry = {
	domain: ActionLogDomain;
	action: string;
	entity_type: string;
	entity_id?: number | string | null;
	notes?: string | null;
	/** What was carried out, where somebody had proposed it */
	proposal?: unknown;
	created_at?: string | null;
};
