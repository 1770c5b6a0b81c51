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

/** What a form sends: cleared fields are null. */
export type ContactInput = {
	name: string;
	email: string | null;
	phone: string | null;
	notes: string | null;
};

/** A link from a contact to a task, meeting, document, decision or another record. */
export type ContactLink = {
	id: number;
	target_type: string;
	target_id: number | string;
	relationship_type?: string;
	/** 0 to 1 */
	confidence?: number | null;
};
