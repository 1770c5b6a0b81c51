/** An agreement, drafted here or uploaded. */
export type Contract = {
	id: number;
	title: string;
	/** One of `CONTRACT_TYPES`, or what somebody wrote instead */
	contract_type: string;
	status: 'draft' | 'pending' | 'active' | 'completed' | 'terminated' | (string & {});
	is_archived: boolean;
	/** The meeting that it was drafted from */
	meeting_id: number | null;
	created_at: string;
	content_markdown?: string;
	/** What was gathered while drafting */
	key_terms?: Record<string, unknown>;
	/** The prompt that it was drafted from */
	notes?: string;
	/** Only ever handed on to another contract */
	parties?: unknown;
};

/** What the backend drafts from a description, before it is anybody's contract. */
export type ContractDraft = {
	id: number | string;
	title?: string;
	contract_draft?: string;
	missing_questions?: string[];
	checklist?: string[];
};

/** Whether a meeting holds an agreement worth drafting. */
export type MeetingContractReadiness = {
	/** Any other value, or none: ready */
	verdict?: 'not_an_agreement' | 'thin' | (string & {});
	should_warn?: boolean;
	recommended_type?: string;
	summary?: string;
	parties?: { name: string; role?: string | null }[];
	subject?: string;
	/** Said in the meeting */
	evidence?: string[];
	/** Never discussed */
	missing?: string[];
	next_step?: string;
};
