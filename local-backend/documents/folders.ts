import { Hono } from 'hono';
import type { DocumentFolder } from '../../src/lib/documents/document.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { checked, filled, ownRow, refuse } from '../request.ts';
import { Table, type Person } from '../world.ts';
import { documentTable } from './documents.ts';

type FolderRow = { id: number; name: string; parent_id: number | null; user_id: number };

const folderTable = new Table<FolderRow>('document_folders');

export const addFolder = (owner: Person, name: string, parent_id: number | null = null) =>
	folderTable.add({ name, parent_id, user_id: owner.id });

/** The number of somebody's own folder; none, 0 and an empty text all stand for the top level. */
export const folderIdFor = (person: Person, id: unknown): number | null =>
	Number(id ?? 0) === 0 ? null : ownRow(folderTable, id, person, 'folder').id;

function record({ user_id: _owner, ...folder }: FolderRow): Required<DocumentFolder> {
	return {
		...folder,
		subfolder_count: folderTable.list(({ parent_id }) => parent_id === folder.id).length,
		document_count: documentTable.list(({ folder_id }) => folder_id === folder.id).length
	};
}

export const folders = new Hono<Signed>();

folders.get('/api/v1/documents/folders', signedIn, (c) => {
	const person = c.get('person');
	const { all, parent_id } = c.req.query();
	const parent = folderIdFor(person, parent_id);
	const found = folderTable.list(
		(folder) => folder.user_id === person.id && (all === 'true' || folder.parent_id === parent)
	);
	return c.json({ folders: found.map(record) });
});

folders.post('/api/v1/documents/folders', signedIn, (c) => {
	const person = c.get('person');
	const name = checked(filled('A folder needs a name'), c.req.query('name'));
	return c.json(
		record(addFolder(person, name, folderIdFor(person, c.req.query('parent_id')))),
		201
	);
});

folders.delete('/api/v1/documents/folders/:id{\\d+}', signedIn, (c) => {
	const folder = ownRow(folderTable, c.req.param('id'), c.get('person'), 'folder');
	const { subfolder_count, document_count } = record(folder);
	if (subfolder_count || document_count) refuse(409, 'This folder is not empty');
	folderTable.remove(folder.id);
	return c.body(null, 204);
});
