/** A text that is kept in the workspace. Records carry their text and their kind under one of several names. */
export type Document = {
	id: number;
	title?: string;
	name?: string;
	description?: string | null;
	content_markdown?: string | null;
	content?: string | null;
	document_type?: string;
	doc_type?: string;
	type?: string;
	/** Null at the top level */
	folder_id: number | null;
	project_id: number | null;
	updated_at: string;
	spawned_from_atom_id?: number | string | null;
};
