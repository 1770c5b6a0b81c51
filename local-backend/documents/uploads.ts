import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { formOf, sentFile } from '../form.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { later, readFile } from '../store.ts';
import { addDocument, documentRecord, documentTable } from './documents.ts';
import { textIn, unreadable } from './file-text.ts';
import { folderIdFor } from './folders.ts';

const READING_MS = 7000;

const readLater = later('read a file', async (id) => {
	const document = documentTable.get(id);
	if (!document?.file) return;
	const { name } = document.file;
	const found = await textIn(name, readFile(document.file));
	const text = found?.isPlain
		? { content_markdown: null, content: found.text }
		: { content_markdown: found?.text ?? unreadable(name) };
	Object.assign(document, text, { file: undefined, updated_at: new Date().toISOString() });
});

const form = v.object({
	file: sentFile('Choose a file that is not empty'),
	document_type: v.optional(v.string(), 'note'),
	folder_id: v.optional(v.string(), ''),
	project_id: v.optional(v.string(), '')
});

export const uploads = new Hono<Signed>();

uploads.post('/api/v1/documents/upload', signedIn, async (c) => {
	const person = c.get('person');
	const { file, document_type, ...places } = await formOf(c, form);
	const document = addDocument(person, {
		title: file.name.replace(/\.[^.]+$/, ''),
		document_type,
		content_markdown: '_Processing file..._',
		folder_id: folderIdFor(person, places.folder_id),
		project_id: places.project_id ? openProjectFor(person, places.project_id).id : null,
		file
	});
	void readLater(READING_MS, document.id);
	return c.json(documentRecord(document), 201);
});
