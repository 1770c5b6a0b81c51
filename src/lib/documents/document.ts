/** A text that is kept in the workspace. Records carry their text and their kind under one of several names. */
export type Document = {
	id: number;
	title?: string;
	name?: string;
	description?: string | null;
	content_markdown?: string | null;
	content?: string | null;
	/** The beginning of the text, in lists */
	current_markdown?: string | null;
	document_type?: string;
	doc_type?: string;
	type?: string;
	/** Null at the top level */
	folder_id: number | null;
	project_id: number | null;
	updated_at: string;
	spawned_from_atom_id?: number | string | null;
};

export type DocumentFolder = {
	id: number;
	name: string;
	/** Null at the top level */
	parent_id: number | null;
	/** How many lie directly inside */
	subfolder_count?: number;
	document_count?: number;
};

/** What people write; files that were uploaded are notes. */
export type DocumentKind = 'note' | 'journal' | 'brainstorm';

export const titleOf = ({ title }: Pick<Document, 'title'>) => title || 'Untitled';

/** The name under which a record carries its text, and gets it back. */
export const textFieldOf = (document: Document) =>
	document.content_markdown == null ? 'content' : 'content_markdown';

export const textOf = (document: Document): string => document[textFieldOf(document)] ?? '';

const PROCESSING_MARKER = '_Processing file..._';

/** Whether the backend is still reading the file that the text comes from. */
export const isStillRead = (text: string) => text.includes(PROCESSING_MARKER);

const kindLabels: Record<string, string> = {
	note: 'Note',
	journal: 'Journal',
	brainstorm: 'Brainstorm',
	media: 'Media'
};

const labelFor = (kind: string | undefined, labels: Record<string, string>) =>
	kind ? (labels[kind.toLowerCase()] ?? kind) : 'Document';

/** What a list calls the kind of a document; its own page looks under other names first. */
export const kindInList = ({ type, document_type, doc_type }: Document) =>
	labelFor(type ?? document_type ?? doc_type, kindLabels);

export const kindOnPage = ({ type, document_type, doc_type }: Document) =>
	labelFor(document_type ?? doc_type ?? type, { ...kindLabels, project: 'Project' });
