import type { Document } from '../../src/lib/documents/document.ts';
import { seesProject } from '../organisation/projects.ts';
import { Table, type Person } from '../world.ts';

export type DocumentRow = Required<
	Pick<
		Document,
		| 'id'
		| 'title'
		| 'description'
		| 'content_markdown'
		| 'document_type'
		| 'folder_id'
		| 'project_id'
		| 'updated_at'
	>
> & { title: string; user_id: number; created_at: string };

export const documentTable = new Table<DocumentRow>('documents');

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

export const documentRecord = ({ user_id: _owner, ...document }: DocumentRow): Document => document;

/** A document as lists show it, without its text. */
export const documentSummary = ({ content_markdown: _text, ...document }: DocumentRow): Document =>
	document;

export const seesDocument = (person: Person, document: DocumentRow): boolean =>
	document.user_id === person.id || seesProject(person, document.project_id);
