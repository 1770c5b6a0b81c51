import type { Atom } from './atoms/atom.ts';

export type CaptureMode = 'voice' | 'text';

/** Done: "processed", "recovered". Given up: "failed", "max_retries_exceeded". Any other is still running. */
export type CaptureStatus =
	'processing' | 'processed' | 'recovered' | 'failed' | 'max_retries_exceeded' | (string & {});

/** Says that the backend has taken a capture; only a 202 carries one. */
export type CaptureReceipt = { backup_id: string; status: CaptureStatus };

export type CaptureBackupStatus = {
	status: CaptureStatus;
	/** A JSON text that holds the list of atom ids */
	result_atom_ids: string | null;
};

/** Answer of the older capture endpoint; `queued` comes from the service worker's offline queue. */
export type CaptureAnswer = { atoms?: Atom[]; queued?: boolean };

/** Captures that still wait on the device. */
export type OutboxReport = {
	entries: { client_capture_id: string; created_at: string; attempts: number }[];
};

export type OutboxReportAnswer = { delivered_ids?: string[] };

/** Answer to transcribing a recording again. */
export type RecoverResult = {
	success: boolean;
	error?: string | null;
	atoms?: Atom[];
	superseded_atom_ids?: string[];
	/** Records, such as tasks, that still point at a replaced atom */
	stale_reference_count?: number;
};

export type UserStats = {
	/** Days in a row */
	current_streak?: number;
	longest_streak?: number;
	total_captures?: number;
	total_voice_captures?: number;
	total_text_captures?: number;
	commit_count?: number;
	/** A percentage */
	commit_rate?: number;
};
