/** One change that the backend proposes to the user's data. */
export type Signal = {
	id: number | string;
	suggestion_type: string;
	domain?: string | null;
	label: string;
	preview?: string | null;
	/** The suggestion's details */
	proposal?: Record<string, unknown> | null;
	/** What the user said */
	source_input?: string | null;
	confidence?: number | null;
	created_at?: string;
	/** Whether accepting it changes the user's data */
	applies_change?: boolean;
	/** "redirect" when it is edited elsewhere in the app */
	edit_type?: 'redirect' | (string & {}) | null;
	edit_url?: string | null;
	/** Where the work can be done */
	action_url?: string | null;
};

export type SignalBatch = {
	batch_id?: number | string;
	/** Absent when they are mixed */
	domain?: string | null;
	signals: Signal[];
	count: number;
};

export type SignalVerdict = 'accepted' | 'rejected' | 'edited';
