import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { bodyOf, ownRow } from '../request.ts';
import { searchable } from '../search.ts';
import { contracts } from './contracts.ts';
import {
	addDocument,
	documentFor,
	documentRecord,
	documentSummary,
	documentTable,
	documentToChange,
	seesDocument,
	textOf
} from './documents.ts';
import { folderIdFor, folders } from './folders.ts';
import './samples.ts';
import { uploads } from './uploads.ts';

searchable((person) =>
	documentTable
		.list((document) => seesDocument(person, document))
		.map((document) => ({
			id: `document_${document.id}`,
			type: 'document',
			title: document.title || 'Untitled',
			content: [document.description, textOf(document)].filter(Boolean).join('\n'),
			metadata: { created_at: document.created_at }
		}))
);

/** Texts that are kept in the workspace, and the contracts among them. */
export const documents: Hono<Signed> = new Hono<Signed>()
	.route('/', contracts)
	.route('/', folders)
	.route('/', uploads);

documents.get('/api/v1/documents', signedIn, (c) => {
	const person = c.get('person');
	const folder = folderIdFor(person, c.req.query('folder_id'));
	const found = documentTable.list(
		({ user_id, folder_id }) => user_id === person.id && folder_id === folder
	);
	return c.json({ documents: found.reverse().map(documentSummary) });
});

const newDocument = v.object({
	document_type: v.picklist(['note', 'journal', 'brainstorm']),
	title: v.optional(v.string(), 'Untitled'),
	initial_content: v.optional(v.string(), ''),
	folder_id: v.nullish(v.number()),
	project_id: v.optional(v.nullable(v.number()), null)
});

documents.post('/api/v1/documents', signedIn, async (c) => {
	const person = c.get('person');
	const { initial_content, folder_id, ...details } = await bodyOf(c, newDocument);
	if (details.project_id !== null) openProjectFor(person, details.project_id);
	const document = addDocument(person, {
		...details,
		folder_id: folderIdFor(person, folder_id),
		content_markdown: initial_content
	});
	return c.json(documentRecord(document), 201);
});

const place = '/api/v1/documents/:id{\\d+}';

documents.get(place, signedIn, (c) =>
	c.json(documentRecord(documentFor(c.get('person'), c.req.param('id'))))
);

const changes = v.object({
	title: v.optional(v.string()),
	content_markdown: v.optional(v.string()),
	content: v.optional(v.string())
});

documents.patch(place, signedIn, async (c) => {
	const document = documentToChange(c.get('person'), c.req.param('id'));
	Object.assign(document, await bodyOf(c, changes), { updated_at: new Date().toISOString() });
	return c.json(documentRecord(document));
});

/** Where a document lies is its author's affair: the folders are theirs as well. */
documents.patch(`${place}/move`, signedIn, (c) => {
	const person = c.get('person');
	const document = ownRow(documentTable, c.req.param('id'), person, 'document');
	document.folder_id = folderIdFor(person, c.req.query('folder_id'));
	return c.json(documentRecord(document));
});

documents.delete(place, signedIn, (c) => {
	documentTable.remove(documentToChange(c.get('person'), c.req.param('id')).id);
	return c.body(null, 204);
});
