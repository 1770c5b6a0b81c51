/** A person whom the user's workspace knows about. */
export type Contact = {
	id: number;
	name: string;
	email: string | null;
	phone: string | null;
	notes: string | null;
	created_at: string;
	created_by?: string;
	/** 0 to 1, for contacts that the backend found by itself */
	confidence?: number | null;
	/** Set when the person has an account of their own */
	linked_user_id?: number | null;
};
