export type AtomType = 'task' | 'idea' | 'question' | 'decision' | 'log' | 'research';

/** Captured and clarified wait for a decision, committed is being worked; archived is never listed by default. */
export type AtomStatus = 'captured' | 'clarified' | 'committed' | 'completed' | 'archived';

/** A next step that the backend proposes; it goes back unchanged when it is taken. */
export type SuggestedAction = {
	kind: string;
	/** May be empty */
	label: string;
	score: number;
	args: { when?: string; note?: string; [name: string]: unknown };
};

/** The body of a commit. */
export type AtomCommitAction = { action: SuggestedAction };

export type GuideOutcome = { action: string };

export type AtomMetadata = {
	guide_outcome?: GuideOutcome | null;
	guide_outcome_label?: string | null;
	[name: string]: unknown;
};

/** One thought, as the backend made it out of a capture. Optional fields may really be absent. */
export type Atom = {
	id: string;
	title: string;
	/** The captured text behind the title, often the same */
	content: string;
	atom_type: AtomType | (string & {});
	status: AtomStatus;
	/** 0 to 1 */
	confidence?: number;
	suggested_actions?: SuggestedAction[];
	guide_outcome?: GuideOutcome | null;
	guide_outcome_label?: string | null;
	/** Arrives under either name */
	metadata?: AtomMetadata | null;
	atom_metadata?: AtomMetadata | null;
	provenance?: Record<string, unknown> | null;
	has_audio?: boolean;
	/** The capture backup that holds the recording */
	audio_backup_id?: string | null;
	/** Names the recording when `audio_backup_id` is absent */
	source_recording_id?: string | null;
	capture_language?: string | null;
	paused_until?: string | null;
	pause_reason?: string | null;
	created_at: string;
	updated_at: string;
};

/** The list arrives bare unless an offset was asked for. */
export type AtomPage = Atom[] | { items: Atom[]; total?: number };

export type SplitAnswer = { task_ids?: (number | string)[] };

/** A way in which the backend could work on an atom. */
export type AtomDirection = {
	id: string;
	type: string;
	label: string;
	rationale?: string;
	score?: number;
	connects_to?: { name: string };
	branched?: boolean;
};

export type DirectionsAnswer = { directions: AtomDirection[]; refinement_round?: number };

export type BranchStatus =
	'pending' | 'in_progress' | 'awaiting_input' | 'completed' | 'failed' | 'cancelled';

/** A piece of work that the backend does in a direction that the user allowed. */
export type AtomBranch = {
	id: string;
	direction_type: string;
	direction_label: string;
	status: BranchStatus;
	summary?: string | null;
	artifacts: { title: string; summary?: string }[];
	tasks_created: unknown[];
	entities_created: unknown[];
	entities_linked: unknown[];
	documents_created: unknown[];
	created_at: string;
};

export type AllowDirectionsAnswer = { branches: AtomBranch[] };

/** One message to the guide, about an atom or about nothing in particular. */
export type GuideQuery = {
	message: string;
	conversation_id: string | null;
	entity_type?: 'atom';
	entity_id?: string;
};

export type GuideProposal = {
	action_type: string;
	label: string;
	args: Record<string, unknown>;
	confidence: number;
};

export type GuideAnswer = {
	message?: string;
	proposal?: GuideProposal | null;
	conversation_id?: string | null;
	signal_id?: string | null;
};

export type GuideCommitAnswer = { committed: boolean };
