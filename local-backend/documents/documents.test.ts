// @vitest-environment node
import { expect, test, vi } from 'vitest';
import { backend } from '../app.ts';
import { ask, freshPerson, signIn } from '../test-person.ts';

type Someone = Awaited<ReturnType<typeof freshPerson>>;

async function send(person: Pick<Someone, 'ask'>, method: string, path: string, body?: unknown) {
	const answer = await person.ask(method, `/api/v1/${path}`, body);
	expect(answer.status, JSON.stringify(answer.body)).toBeLessThan(300);
	return answer.body;
}
const status = async (person: Pick<Someone, 'ask'>, method: string, path: string, body?: unknown) =>
	(await person.ask(method, `/api/v1/${path}`, body)).status;

const note = { document_type: 'note', folder_id: null, project_id: null };
/** How many documents of that title lie in a folder */
async function count(person: Someone, folder: number, wanted: string) {
	const { documents } = await send(person, 'GET', `documents?folder_id=${folder}`);
	return documents.filter(({ title }: { title: string }) => title === wanted).length;
}

test('documents are filed in folders, which go once they are empty', async () => {
	const anna = await freshPerson({ has_captured_before: false });
	const outer = await send(anna, 'POST', 'documents/folders?name=Outer');
	const inner = await send(anna, 'POST', `documents/folders?name=Inner&parent_id=${outer.id}`);
	const { id } = await send(anna, 'POST', 'documents', { ...note, title: 'Kept' });
	await send(anna, 'PATCH', `documents/${id}/move?folder_id=${inner.id}`);
	expect([await count(anna, 0, 'Kept'), await count(anna, inner.id, 'Kept')]).toEqual([0, 1]);
	expect((await send(anna, 'GET', 'documents/folders?all=true')).folders).toMatchObject([
		{ name: 'Outer', subfolder_count: 1, document_count: 0 },
		{ name: 'Inner', parent_id: outer.id, document_count: 1 }
	]);
	for (const { id } of [outer, inner])
		expect(await status(anna, 'DELETE', `documents/folders/${id}`)).toBe(409);
	await send(anna, 'PATCH', `documents/${id}/move`);
	await send(anna, 'DELETE', `documents/folders/${inner.id}`);
	await send(anna, 'DELETE', `documents/folders/${outer.id}`);
	expect(await count(anna, 0, 'Kept')).toBe(1);

	const bo = await freshPerson();
	expect(await status(bo, 'POST', `documents/folders?name=Mine&parent_id=${inner.id}`)).toBe(404);
});

test('a project’s people share its documents, and viewers only read them', async () => {
	const anna = await freshPerson();
	const [reader, writer] = anna.colleagues;
	const project = await send(anna, 'POST', 'projects', { name: 'Shared' });
	for (const [user_id, role] of [
		[reader!.id, 'viewer'],
		[writer!.id, 'editor']
	])
		await send(anna, 'POST', `projects/${project.id}/members`, { user_id, role });
	const { id } = await send(anna, 'POST', 'documents', { ...note, project_id: project.id });
	const visit = async ({ username }: { username: string }) => {
		const { token } = await signIn(username, anna.password);
		return async (method: string, body?: unknown) =>
			(await ask(method, `/api/v1/documents/${id}`, body, token)).status;
	};
	const title = { title: 'New' };
	const [reads, writes, stranger] = await Promise.all(
		[reader!, writer!, await freshPerson()].map(visit)
	);
	expect([await reads!('GET'), await reads!('PATCH', title), await reads!('DELETE')]).toEqual([
		200, 403, 403
	]);
	expect([await writes!('PATCH', title), await stranger!('GET')]).toEqual([200, 403]);
	expect(await status(anna, 'GET', 'documents/999999')).toBe(404);
});

const pdf = `%PDF-1.4
1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj
2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj
3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 200]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>endobj
4 0 obj<</Length 41>>stream
BT /F 12 Tf 20 100 Td (Bread at six) Tj ET
endstream endobj
5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj
trailer<</Root 1 0 R>>`;

const files = {
	'page.html': [
		'<title>No</title><h1>Bread</h1><ul><li>at <b>six</b></li></ul>',
		'# Bread\n\n-   at **six**'
	],
	'page.pdf': [pdf, 'Bread at six'],
	'list.csv': ['bread;6', 'bread;6'],
	'old.doc': ['bytes', 'No text could be read from the file “old.doc”.'],
	'broken.docx': ['no archive', 'No text could be read from the file “broken.docx”.']
};

test('files turn into text after a while', { timeout: 20_000 }, async () => {
	vi.spyOn(console, 'error').mockReturnValue();
	const anna = await freshPerson();
	const { token } = await signIn(anna.username, anna.password);
	const ids = await Promise.all(
		Object.entries(files).map(async ([name, [bytes]]) => {
			const form = new FormData();
			form.append('file', new File([bytes!], name));
			form.append('folder_id', '');
			const headers = { Authorization: `Bearer ${token}` };
			const path = '/api/v1/documents/upload';
			const answer = await backend.request(path, { method: 'POST', headers, body: form });
			return ((await answer.json()) as { id: number }).id;
		})
	);
	const read = () =>
		Promise.all(
			ids.map(async (id) => {
				const { content_markdown, content } = await send(anna, 'GET', `documents/${id}`);
				return content_markdown ?? content;
			})
		);
	expect(new Set(await read())).toEqual(new Set(['_Processing file..._']));
	const texts = Object.values(files).map(([, text]) => text);
	await vi.waitFor(async () => expect(await read()).toEqual(texts), { timeout: 15_000 });
});

test('a thought that is kept as a note becomes one document', async () => {
	const anna = await freshPerson();
	const { body } = await anna.ask('GET', '/api/v1/atoms');
	const atom = (body.items ?? body)[0];
	const action = { action: { kind: 'note' } };
	for (let i = 0; i < 2; i++) await send(anna, 'POST', `atoms/${atom.id}/commit`, action);
	expect(await count(anna, 0, atom.title)).toBe(1);
});
