import type { Document } from '../../src/lib/documents/document.ts';
import { numbers } from '../media/media.ts';
import { projectTable, roleIn, seesProject } from '../organisation/projects.ts';
import { refuse } from '../request.ts';
import type { StoredFile } from '../store.ts';
import { Table, type Person } from '../world.ts';

export type DocumentRow = Required<
	Pick<Document, 'id' | 'title' | 'description' | 'folder_id' | 'project_id' | 'updated_at'>
> & {
	title: string;
	document_type: string;
	/** Null when its text is plain, and lies in `content` */
	content_markdown: string | null;
	content?: string;
	spawned_from_atom_id?: number;
	/** What it is being made from */
	file?: StoredFile & { name: string };
	user_id: number;
	created_at: string;
};

/** A stream is followed by the number of a recording or document, so these differ. */
export const documentTable = new Table<DocumentRow>('documents', {}, numbers);

export function addDocument(
	owner: Person,
	details: Pick<DocumentRow, 'title'> & Partial<DocumentRow>
): DocumentRow {
	const created_at = details.created_at ?? new Date().toISOString();
	return documentTable.add({
		description: null,
		content_markdown: '',
		document_type: 'note',
		folder_id: null,
		project_id: null,
		user_id: owner.id,
		updated_at: created_at,
		...details,
		created_at
	});
}

export const textOf = ({ content_markdown, content }: DocumentRow) =>
	content_markdown ?? content ?? '';

export const documentRecord = ({
	user_id: _owner,
	file: _file,
	...document
}: DocumentRow): Document => document;

/** A document as lists show it, with no more of its text than a line. */
export function documentSummary(document: DocumentRow): Document {
	const { content_markdown: _markdown, content: _content, ...record } = documentRecord(document);
	return {
		...record,
		type: document.document_type,
		current_markdown: textOf(document).slice(0, 200)
	};
}

export const seesDocument = (person: Person, document: DocumentRow): boolean =>
	document.user_id === person.id || seesProject(person, document.project_id);

function mayChange(person: Person, { user_id, project_id }: DocumentRow): boolean {
	const project = projectTable.get(project_id ?? 0);
	const role = project && roleIn(project, person);
	return user_id === person.id || (role !== undefined && role !== 'viewer');
}

export function documentFor(person: Person, id: unknown): DocumentRow {
	const document = documentTable.get(Number(id)) ?? refuse(404, 'No such document');
	return seesDocument(person, document)
		? document
		: refuse(403, 'This document is not shared with you');
}

export function documentToChange(person: Person, id: unknown): DocumentRow {
	const document = documentFor(person, id);
	return mayChange(person, document) ? document : refuse(403, 'You can only view this document');
}
