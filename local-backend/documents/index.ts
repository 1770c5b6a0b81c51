import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { bodyOf, refuse } from '../request.ts';
import { searchable } from '../search.ts';
import { contracts } from './contracts.ts';
import { addDocument, documentRecord, documentTable, seesDocument } from './documents.ts';
import './samples.ts';

searchable((person) =>
	documentTable
		.list((document) => seesDocument(person, document))
		.map(({ id, title, description, content_markdown, created_at }) => ({
			id: `document_${id}`,
			type: 'document',
			title,
			content: [description, content_markdown].filter(Boolean).join('\n'),
			metadata: { created_at }
		}))
);

const newDocument = v.object({
	document_type: v.picklist(['note', 'journal', 'brainstorm']),
	title: v.optional(v.string(), 'Untitled'),
	initial_content: v.optional(v.string(), ''),
	project_id: v.optional(v.nullable(v.number()), null)
});

/** Texts that are kept in the workspace, and the contracts among them. */
export const documents: Hono<Signed> = new Hono<Signed>().route('/', contracts);

documents.post('/api/v1/documents', signedIn, async (c) => {
	const person = c.get('person');
	const { initial_content: content_markdown, ...details } = await bodyOf(c, newDocument);
	if (details.project_id !== null) openProjectFor(person, details.project_id);
	return c.json(documentRecord(addDocument(person, { ...details, content_markdown })), 201);
});

documents.get('/api/v1/documents/:id{\\d+}', signedIn, (c) => {
	const document = documentTable.get(c.req.param('id'));
	if (!document || !seesDocument(c.get('person'), document)) return refuse(404, 'No such document');
	return c.json(documentRecord(document));
});
