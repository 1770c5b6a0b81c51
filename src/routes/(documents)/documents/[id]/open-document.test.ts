import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { isReloadHeld } from '#lib/busy.ts';
import type { Document } from '#lib/documents/document.ts';
import type { DocumentChanges } from '#lib/documents/document-requests.ts';
import { tokenFor } from '#lib/testing.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import { OpenDocument, readDocument } from './open-document.svelte.ts';

const MARKER = '_Processing file..._';

const record = (details: Partial<Document>) =>
	({ id: 5, title: 'Offer', content_markdown: '', updated_at: '', ...details }) as Document;

let sent: DocumentChanges[];
let opened: OpenDocument[];
/** What the backend has by now */
let stored: Document;
const fetchDocument = vi.fn(() => Promise.resolve(stored));

function open(document: Document, requests = {}) {
	stored = document;
	const open = new OpenDocument(document, {
		fetchDocument,
		saveDocument: (_, changes) => {
			sent.push(changes);
			stored = { ...stored, ...changes };
			return Promise.resolve(stored);
		},
		removeDocument: () => Promise.resolve({}),
		...requests
	});
	opened.push(open);
	return open;
}
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
	vi.useFakeTimers();
	sessionStorage.clear();
	fetchDocument.mockClear();
	[sent, opened] = [[], []];
	authStore.signIn({ access_token: tokenFor('anna') });
});
afterEach(async () => {
	for (const document of opened) document.leave();
	await wait(0);
	vi.useRealTimers();
	expect(isReloadHeld()).toBe(false);
});

test.each<[Partial<Document>, DocumentChanges]>([
	[{ content_markdown: '', content: 'x' }, { content_markdown: 'new' }],
	[{ content_markdown: null, content: 'x' }, { content: 'new' }]
])('a text goes back where it came from: %j', async (details, expected) => {
	const document = open(record(details));
	document.title = 'Better';
	await wait(5000);
	expect(sent).toEqual([]);
	document.renaming = true;
	document.text.type('new');
	await wait(2000);
	expect(sent).toEqual([{ title: 'Better', ...expected }]);
	// Somebody may still be typing there
	expect(document.renaming).toBe(true);
	await document.save();
	expect(document.renaming).toBe(false);
});

test('a title that another tab has changed stays', async () => {
	const document = open(record({}));
	stored = record({ title: 'Renamed' });
	document.text.type('new');
	await wait(2000);
	document.text.type('newer');
	await wait(2000);
	expect(sent).toEqual([{ content_markdown: 'new' }, { content_markdown: 'newer' }]);
	expect(document.title).toBe('Renamed');
});

test('one’s own title is nobody else’s when its answer gets lost', async () => {
	vi.spyOn(console, 'error').mockReturnValue();
	const saveDocument = vi.fn(async (_: unknown, changes: DocumentChanges) => {
		stored = { ...stored, ...changes };
		if (saveDocument.mock.calls.length === 1) throw new Error('lost');
		return stored;
	});
	const document = open(record({}), { saveDocument });
	document.title = 'Bet';
	expect(await document.save()).toBe(false);
	document.title = 'Better';
	expect(await document.save()).toBe(true);
	expect(stored.title).toBe('Better');
});

test('a look that is answered after a save takes nothing back', async () => {
	const document = open(record({}));
	const late = Promise.withResolvers<Document>();
	fetchDocument.mockImplementationOnce(() => late.promise);
	document.title = 'Better';
	const saving = document.save();
	await wait(3000);
	expect(await saving).toBe(true);
	late.resolve(record({}));
	await wait(0);
	expect(document.title).toBe('Better');
});

test('a file’s text arrives, and saves meanwhile carry the title alone', async () => {
	const document = open(record({ content_markdown: MARKER }));
	document.title = 'Mine';
	await document.save();
	expect(sent).toEqual([{ title: 'Mine' }]);
	document.title = 'Half ty';
	stored = record({ content_markdown: null, content: 'Words', title: 'Theirs' });
	await wait(3000);
	expect(document).toMatchObject({
		title: 'Half ty',
		text: { text: 'Words' },
		processing: { state: 'off' }
	});
	await wait(10_000);
	// The save has looked, and the watch
	expect(fetchDocument).toHaveBeenCalledTimes(2);
	document.text.type('My words');
	await wait(2000);
	expect(sent.at(-1)).toEqual({ content: 'My words' });
	// Somebody else's title is replaced on purpose only
	expect([await document.save(), document.title]).toEqual([false, 'Half ty']);
	expect(await document.save()).toBe(true);
	expect(sent.slice(2)).toEqual([{ title: 'Half ty', content: 'My words' }]);
});

test('the watch gives up after three minutes, and late answers change nothing', async () => {
	const document = open(record({ content_markdown: MARKER }));
	const late = Promise.withResolvers<Document>();
	fetchDocument.mockImplementation(() => late.promise);
	await wait(179_999);
	expect([fetchDocument.mock.calls.length, document.processing.state]).toEqual([59, 'on']);
	await wait(1);
	expect(document.processing.state).toBe('given up');
	late.resolve(record({ content_markdown: 'Words' }));
	await wait(10_000);
	expect([document.text.text, fetchDocument.mock.calls.length]).toEqual([MARKER, 59]);
	fetchDocument.mockImplementation(() => Promise.resolve(stored));
});

test('an archived document is saved no more', async () => {
	const document = open(record({}));
	document.text.type('too late');
	await document.archive();
	document.leave();
	await wait(5000);
	expect(sent).toEqual([]);
});

test('whoever has left hears that the last words weren’t saved', async () => {
	vi.spyOn(console, 'error').mockReturnValue();
	const saveDocument = () => Promise.reject(new Error('Not today'));
	const document = open(record({}), { saveDocument });
	document.text.type('x');
	document.leave();
	await wait(0);
	expect(toastStore.toasts.map(({ message }) => message)).toEqual([
		'“Offer”: Could not save your changes. Not today'
	]);
	document.text.drop();
});

test('an address that names no document asks for none', async () => {
	await expect(readDocument('folders')).rejects.toThrow('Document not found');
});
