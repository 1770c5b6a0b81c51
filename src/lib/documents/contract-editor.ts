export type ContractChatEntry = {
	id?: number;
	role: 'user' | 'assistant' | 'system';
	content: string;
	timestamp?: string;
	created_at?: string;
	suggested_changes_diff?: string | null;
	/** Its change waits for an approval */
	staged_for_commit?: boolean;
};

/** A contract as its editor opens it. */
export type ContractEditorState = {
	contract_id: number;
	title?: string;
	current_markdown?: string;
	/** 0 without a saved version */
	current_version?: number;
	total_versions?: number;
	chat_history?: ContractChatEntry[];
};

export type ContractVersion = {
	version_number: number;
	commit_message: string;
	created_at: string;
};

export type ContractDiffPreview = {
	/** To be shown only after sanitising */
	diff_html?: string;
	diff_text?: string;
	additions?: number;
	deletions?: number;
	summary?: string;
};

/** The assistant's answer, perhaps with a change to the text. */
export type ContractEditProposal = {
	message_id: number;
	ai_response?: string;
	change_description?: string;
	diff_preview?: ContractDiffPreview | null;
	staged_for_commit?: boolean;
	/** The text after a change that was made at once, and its version */
	updated_markdown?: string | null;
	version?: number;
};

export type ContractVersionDiff = Pick<
	ContractDiffPreview,
	'additions' | 'deletions' | 'diff_text'
> & { version_a: number; version_b: number };

/** A gap in a contract, written there as "[NEEDS: key]". */
export type NeedsPlaceholder = {
	id?: string;
	key: string;
	context_before?: string;
	context_after?: string;
};

export type ExportReadinessIssue = {
	type: 'placeholder' | 'clarifying_questions' | (string & {});
	severity: 'error' | 'warning' | (string & {});
	message: string;
	suggestion?: string;
	needs_placeholders?: NeedsPlaceholder[];
	/** The questions */
	details?: string[];
};

/** Whether a contract can become a PDF as it is. */
export type ExportReadiness = { is_ready: boolean; issues: ExportReadinessIssue[] };
