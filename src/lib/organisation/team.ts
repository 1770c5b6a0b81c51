export type Team = {
	id: number;
	name: string;
	description?: string | null;
	logo_url?: string | null;
	meeting_count?: number;
	created_by_user_id: number;
	created_at: string;
	updated_at: string;
};
