/** An agreement, drafted here or uploaded. */
export type Contract = {
	id: number;
	title: string;
	contract_type: string;
	status: 'draft' | 'pending' | 'active' | 'completed' | 'terminated' | (string & {});
	is_archived: boolean;
	/** The meeting that it was drafted from */
	meeting_id: number | null;
	created_at: string;
	content_markdown?: string;
};
