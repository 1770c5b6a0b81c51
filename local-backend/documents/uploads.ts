import { Hono } from 'hono';
import mammoth from 'mammoth';
import TurndownService from 'turndown';
import { extractText } from 'unpdf';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { formOf, sentFile } from '../form.ts';
import { openProjectFor } from '../organisation/projects.ts';
import { later, readFile } from '../store.ts';
import { addDocument, documentRecord, documentTable } from './documents.ts';
import { folderIdFor } from './folders.ts';

const READING_MS = 7000;

const markdown = new TurndownService({
	headingStyle: 'atx',
	bulletListMarker: '-',
	codeBlockStyle: 'fenced'
}).remove(['script', 'style', 'title']);

const decode = (bytes: Uint8Array) => new TextDecoder().decode(bytes);

type Text = { content_markdown: string | null; content?: string };

const plain = async (bytes: Uint8Array): Promise<Text> => ({
	content_markdown: null,
	content: decode(bytes)
});
const asWritten = async (bytes: Uint8Array): Promise<Text> => ({ content_markdown: decode(bytes) });
const fromHtml = async (bytes: Uint8Array): Promise<Text> => ({
	content_markdown: markdown.turndown(decode(bytes))
});

const readers: Record<string, (bytes: Uint8Array) => Promise<Text>> = {
	txt: plain,
	csv: plain,
	json: plain,
	md: asWritten,
	markdown: asWritten,
	html: fromHtml,
	htm: fromHtml,
	pdf: async (bytes) => {
		const { text } = await extractText(new Uint8Array(bytes));
		return { content_markdown: text.join('\n\n') };
	},
	docx: async (bytes) => {
		const { value } = await mammoth.convertToHtml({ buffer: Buffer.from(bytes) });
		return { content_markdown: markdown.turndown(value) };
	}
};

const endingOf = (name: string) => /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';

async function read(name: string, bytes: Uint8Array): Promise<Text> {
	const reader = readers[endingOf(name)];
	try {
		if (reader && !/^fail/i.test(name)) {
			const text = await reader(bytes);
			if ((text.content_markdown ?? text.content)?.trim()) return text;
		}
	} catch (error) {
		console.error(`"${name}" could not be read:`, error);
	}
	return { content_markdown: `No text could be read from the file “${name}”.` };
}

const readLater = later('read a file', async (id) => {
	const document = documentTable.get(id);
	if (!document?.file) return;
	const text = await read(document.file.name, readFile(document.file));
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
