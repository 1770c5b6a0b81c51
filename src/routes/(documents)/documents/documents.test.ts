/*
 * Tests the documents pages from pure helpers up to whole requests. The library and the dialogs
 * get stubbed request functions, and some answers are held back so that their order can be chosen.
 * The tests of the requests themselves replace the global `fetch` and look at what was sent, what
 * error comes out, and whether a repeated attempt finds what an earlier one had stored. Those
 * spies stay in place from one test to the next, so each such test sets its own answers.
 */
import { expect, test, vi } from 'vitest';
import type { Document, DocumentFolder } from '#lib/documents/document.ts';
import { kindInList, kindOnPage } from '#lib/documents/document.ts';
import * as documentRequests from '#lib/documents/document-requests.ts';
import { deferred, json } from '#lib/testing.ts';
import { fileNameOf, inOrder, snippetOf, withTitle } from './document-list.ts';
import { DocumentLibrary } from './document-library.svelte.ts';
import { FolderTrail, pathTo } from './folder-trail.svelte.ts';
import { NewDocuments } from './new-documents.svelte.ts';

// Failures that the tests provoke would otherwise fill the output.
vi.spyOn(console, 'error').mockReturnValue();

/**
 * The cast lets a test give only the fields it is about; the id is 12 unless it says otherwise.
 */
const record = (details: Partial<Document>) => ({ id: 12, ...details }) as Document;

// Where the two fields differ, the list goes by `type` and the page by `document_type`; each falls
// back on the other. A type that isn't known stays as it is written.
test.each([
	[{ type: 'NOTE' }, 'Note', 'Note'],
	[{ type: 'memo', document_type: 'journal' }, 'memo', 'Journal'],
	[{ document_type: 'project' }, 'project', 'Project'],
	[{}, 'Document', 'Document']
])('the kind of %j', (details, inList, onPage) => {
	expect([kindInList(record(details)), kindOnPage(record(details))]).toEqual([inList, onPage]);
});

// Exactly 120 characters stay whole, and the 121st brings the ellipsis. Empty and null texts are
// passed over for the next one.
test.each([
	[{ content: 'x'.repeat(120) }, 'x'.repeat(120)],
	[{ content: 'x'.repeat(121) }, `${'x'.repeat(120)}…`],
	[{ content: '', content_markdown: null, current_markdown: 'a\nb' }, 'a b'],
	[{}, '']
])('the line of %j', (details, line) => {
	expect(snippetOf(record(details))).toBe(line);
});

// A run of forbidden characters becomes a single dash, and an empty title gives way to the id.
test.each([
	[{ title: 'a/b:c', content_markdown: '' }, 'a-b-c.md'],
	[{ title: 'a<>:b', content: 'x' }, 'a-b.txt'],
	[{ title: '' }, 'document-12.txt']
])('the file of %j', (details, name) => {
	expect(fileNameOf(record(details))).toBe(name);
});

test('documents are sorted and found by title', () => {
	// 10:00 at +05:00 is 05:00 UTC, an hour before the 06:00 without a zone, which has to be read
	// as UTC. Compared as plain text the two would change places.
	const documents = [
		record({ id: 1, title: 'b', updated_at: '2026-01-02T10:00:00+05:00' }),
		record({ id: 2, updated_at: '2026-01-02T06:00:00' }),
		record({ id: 3, title: 'Äb', type: 'note', updated_at: '2026-01-01T00:00:00Z' })
	];
	const ids = (found: Document[]) => found.map(({ id }) => id).join('');
	// The missing title sorts first as an empty one, and 'Äb' goes before 'b' as a collator has
	// it, not by character codes. By type, 1 and 2 are equal and keep their order.
	expect(
		(['date-desc', 'date-asc', 'title-asc', 'title-desc', 'type'] as const).map((order) =>
			ids(inOrder(documents, order))
		)
	).toEqual(['213', '312', '231', '132', '123']);
	expect([ids(withTitle(documents, 'B')), ids(withTitle(documents, ''))]).toEqual(['13', '123']);
});

test('the way back and forward through the folders', () => {
	const trail = new FolderTrail();
	expect(trail.step(-1)).toBe(false);
	for (const id of [1, 2, 3]) trail.visit(id);
	trail.step(-1);
	trail.step(-1);
	// The trail is top, 1, 2, 3 and stands at 1, so this visit drops 2 and 3 and leaves top, 1, 4.
	trail.visit(4);
	expect([trail.step(1), trail.current]).toEqual([false, 4]);
	trail.step(-1);
	expect(trail.current).toBe(1);

	const folder = (id: number, parent_id: number | null) => ({ id, parent_id }) as DocumentFolder;
	// Folder 3 has a parent that isn't in the list, and 5 and 6 are each other's parent: the path
	// must end at the first and not run forever at the second.
	const folders = [folder(1, null), folder(2, 1), folder(3, 9), folder(5, 6), folder(6, 5)];
	const paths = [2, 3, 5, null].map((id) => pathTo(id, folders).map(({ id }) => id));
	expect(paths).toEqual([[1, 2], [3], [6, 5], []]);
});

/**
 * `fetchDocuments` is still the real one here, so each test that builds a library brings its own.
 */
const requests = {
	...documentRequests,
	fetchDocumentFolders: () => Promise.resolve([]),
	moveDocument: () => Promise.resolve({}),
	removeDocument: () => Promise.resolve({})
};

test('a late answer for another folder, or from before a deletion, changes nothing', async () => {
	// One entry for each request, in the order of asking; a test settles them in whatever order it
	// likes.
	const answers: { folder: number | null; resolve: (documents: Document[]) => void }[] = [];
	const library = new DocumentLibrary({
		...requests,
		fetchDocuments: (folder) => {
			const { promise, resolve } = deferred<Document[]>();
			answers.push({ folder, resolve });
			return promise;
		}
	});
	library.open(1);
	library.open(2);
	// The second folder's answer comes first, and the first folder's late one must not replace it.
	answers[1]!.resolve([record({ id: 2 }), record({ id: 3 })]);
	answers[0]!.resolve([record({ id: 1 })]);
	await vi.waitFor(() => expect(library.documents.data?.map(({ id }) => id)).toEqual([2, 3]));

	// This load, the third request, is still open during the removal. `remove` therefore asks once
	// more, which makes the third answer outdated when it brings document 2 back.
	void library.documents.load();
	await library.remove(record({ id: 2 }));
	answers[2]!.resolve([record({ id: 2 }), record({ id: 3 })]);
	await Promise.resolve();
	expect(library.documents.data?.map(({ id }) => id)).toEqual([3]);
});

// Whoever waits is led to document 7 without a reload; whoever closed the dialog stays where they
// are, and the list is loaded again to show the new document.
test.each([
	['waited for', () => {}, [7], 0],
	['left', (making: NewDocuments) => making.close(), [], 1]
])('a new document whose dialog is %s', async (_, meanwhile, opened, reloads) => {
	const fetchDocuments = vi.fn().mockResolvedValue([]);
	const createDocument = vi.fn(async () => record({ id: 7 }));
	const open = vi.fn();
	const making = new NewDocuments(new DocumentLibrary({ ...requests, fetchDocuments }), open, {
		...documentRequests,
		createDocument
	});
	making.ask('writing');
	making.project = 3;
	const creating = making.write('note');
	// Ignored, as the first is still under way: `createDocument` must be called just once.
	void making.write('note');
	meanwhile(making);
	await creating;
	expect(createDocument.mock.calls).toEqual([
		[{ document_type: 'note', folder_id: null, project_id: 3 }]
	]);
	expect(open.mock.calls.flat()).toEqual(opened);
	expect(fetchDocuments).toHaveBeenCalledTimes(reloads);
});

// The last column is the message of the error, or undefined where the deletion counts as done. A
// 404 does too, since the folder is gone either way.
test.each<[string, Response, string | undefined]>([
	['the backend’s words', json({ detail: 'Not empty' }, 409), 'Not empty'],
	['no JSON', new Response('<html>', { status: 502, statusText: 'Bad Gateway' }), 'Bad Gateway'],
	['no words', new Response('', { status: 500 }), 'Failed to delete folder'],
	['gone already', json({ detail: 'No such folder' }, 404), undefined],
	['done', new Response(null, { status: 204 }), undefined]
])('a folder’s deletion is answered with %s', async (_, response, failure) => {
	vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(response);
	// Turns both outcomes into a value, so that one comparison serves success and failure.
	const outcome = documentRequests.deleteDocumentFolder(5).then(
		() => undefined,
		(error: Error) => error.message
	);
	expect(await outcome).toBe(failure);
});

test('no folder has several spellings, and reasons stand in one line', async () => {
	const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => json([]));
	// Spying again on the same function can give the earlier spy, with the calls of other tests
	// still in it.
	fetched.mockClear();
	await documentRequests.fetchDocuments(null);
	await documentRequests.moveDocument(5, null);
	await documentRequests.createDocumentFolder({ name: 'a&b', parent_id: null });
	await documentRequests.fetchDocumentFolders();
	// The top level is spelled `folder_id=0` when listing, but is left out when moving or
	// creating.
	expect(fetched.mock.calls.map(([url]) => String(url).replace(/^.*\/v1/, ''))).toEqual([
		'/documents?folder_id=0',
		'/documents/5/move',
		'/documents/folders?name=a%26b',
		'/documents/folders?category=document&all=true'
	]);
	// The entry without a message is skipped and leaves no stray comma.
	fetched.mockResolvedValueOnce(json({ detail: [{ msg: 'a' }, {}, { msg: 'b' }] }, 422));
	await expect(documentRequests.saveDocument(5, {}, {})).rejects.toThrow(/^a, b$/);
});

// The first attempt stores nothing and the second stores the text, but both answers get lost. The
// third has to find document 2 by its full content, as title and opening also fit document 1, and
// must not send again: two posts in all.
test('a filed text whose answer got lost is told from another with the same beginning', async () => {
	const text = { document_type: 'journal', title: 'Report', initial_content: 'Long, new' } as const;
	const stored = [record({ id: 1, title: 'Report', content_markdown: 'Long, old' })];
	let sent = 0;
	vi.spyOn(globalThis, 'fetch').mockImplementation(async (url, { method } = {}) => {
		// An address that ends in a stored id gets that document, any other the list.
		if (method !== 'POST') return json(byId(url) ?? { documents: stored });
		if (++sent === 2) stored.push(record({ ...stored[0], id: 2, content_markdown: 'Long, new' }));
		throw new TypeError('Failed to fetch');
	});
	const byId = (url: unknown) => stored.find(({ id }) => String(url).endsWith(`/${id}`));
	await expect(documentRequests.fileDocument(text)).rejects.toThrow();
	await expect(documentRequests.fileDocument(text)).rejects.toThrow();
	expect([(await documentRequests.fileDocument(text)).id, sent]).toEqual([2, 2]);
});

const note = { document_type: 'note', folder_id: 3, project_id: null } as const;
const made = record({ type: 'note', title: 'Untitled', project_id: null });

// Document 11 already has text, so it can't be the blank one just made, and 12 is taken without a
// second post. One titled 'Mine' doesn't count either, so the note is posted again. Both cases end
// with id 12; only the number of posts tells them apart.
test.each<[string, Document[], posts: number]>([
	['was made', [record({ ...made, id: 11, current_markdown: 'Full' }), made], 1],
	['wasn’t made', [record({ ...made, title: 'Mine' })], 2]
])('a document whose answer got lost %s', async (_, found, posts) => {
	let sent = 0;
	vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, { method } = {}) => {
		if (method !== 'POST') return json({ documents: found });
		if (++sent === 1) throw new TypeError('Failed to fetch');
		return json(made);
	});
	await expect(documentRequests.createDocument(note)).rejects.toThrow();
	expect([(await documentRequests.createDocument(note)).id, sent]).toEqual([12, posts]);
});
