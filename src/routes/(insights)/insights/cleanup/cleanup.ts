import { parseTime } from '#lib/time.ts';
import type { PillTone } from '#lib/ui/styles.ts';

/** What the cleanup agents have built so far. */
export type CleanupDashboard = {
	total_entities: number;
	total_links: number;
	total_mentions: number;
	total_cleanup_logs: number;
	unprocessed_atoms: number;
	duplicate_groups: number;
};

/** What one run did. */
export type CleanupRunResult = {
	entities_extracted: number;
	links_created: number;
	duplicates_found: number;
	duplicates_merged: number;
	entities_tagged: number;
};

export const CLEANUP_DOMAINS = ['contacts', 'tasks', 'meetings', 'atoms', 'decisions'] as const;

/** A change that an agent made by itself. */
export type CleanupLogEntry = {
	id: number;
	agent_name: string;
	action_type: string;
	justification: string;
	/** 0 to 1 */
	confidence?: number | null;
	created_at?: string | null;
	undone: boolean;
	undone_at?: string | null;
};

export type UndoAnswer = Pick<CleanupLogEntry, 'undone_at'>;

const UNDO_MS = 720 * 60 * 60 * 1000;

export function canUndo({ undone, created_at }: CleanupLogEntry, now = Date.now()): boolean {
	const made = parseTime(created_at);
	return !undone && (!made || now - made.getTime() < UNDO_MS);
}

export function confidenceBand(confidence: number): { label: string; tone: PillTone } {
	const percent = Math.round(confidence * 100);
	if (confidence >= 0.8) return { label: `${percent}% · high confidence`, tone: 'success' };
	if (confidence >= 0.5) return { label: `${percent}% · medium confidence`, tone: 'attention' };
	return { label: `${percent}% · low confidence`, tone: 'danger' };
}
