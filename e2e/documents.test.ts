import { readFile } from 'node:fs/promises';
import { expect, headersOf, test } from './test.ts';

test('a note saves while it is written, is renamed and archived', async ({ app }) => {
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');
	const text = main.getByLabel('Document content, Markdown');
	await app.goto('/documents');
	// The menu opens the dialog on the page itself too, and once more
	for (const closes of [true, false]) {
		await app.getByRole('button', { name: 'New', exact: true }).click();
		await app.getByRole('menuitem', { name: 'New Document' }).click();
		await expect(dialog).toContainText('Pick a type.');
		if (closes) await app.keyboard.press('Escape');
	}
	await dialog.getByRole('button', { name: 'Note' }).click();
	await main.getByRole('button', { name: 'Edit', exact: true }).click();
	await text.fill('Bread at *six*.\n\n<p popover>Not over the whole page</p>');
	await main.getByRole('link', { name: '← Documents' }).click();
	await main.getByRole('link', { name: /^Untitled/ }).click();
	await expect(main.getByText('Bread at six.')).toBeVisible();
	await expect(main.getByText('Not over the whole page')).toBeVisible();

	await main.getByRole('button', { name: 'Edit', exact: true }).click();
	await app.route('**/api/v1/documents/*', (route) =>
		route.request().method() === 'PATCH'
			? route.fulfill({ status: 403, json: { detail: 'Not today' } })
			: route.fallback()
	);
	await text.fill('Bread at seven.');
	await expect(main.getByRole('alert')).toContainText('Could not save your changes. Not today');
	await app.unroute('**/api/v1/documents/*');
	await main.getByRole('button', { name: 'Try again' }).click();
	await expect(main.getByText('Saved')).toBeVisible();

	// A title waits for its writer, also over a reload
	await main.getByRole('button', { name: 'Rename document' }).click();
	await main.getByLabel('Title').fill('Opening');
	await app.reload();
	await expect(main.getByText('Bread at seven.')).toBeVisible();
	await expect(main.getByLabel('Title')).toHaveValue('Opening');
	await main.getByLabel('Title').press('Enter');
	await expect(main.getByLabel('Title')).toBeHidden();
	await expect(app).toHaveTitle('Opening');

	await main.getByRole('button', { name: 'Archive' }).click();
	await dialog.getByRole('button', { name: 'Archive document' }).click();
	await expect(app).toHaveURL(/\/documents$/);
	await expect(main.getByRole('link', { name: /A good evening/ })).toBeVisible();
	await expect(main.getByRole('link', { name: /Opening/ })).toBeHidden();
});

test('a file turns into text before one’s eyes', async ({ app }) => {
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');
	await app.goto('/documents');
	await main.getByRole('button', { name: /^Old drafts/ }).click();
	await main.getByRole('button', { name: 'Upload' }).click();
	await expect(dialog.getByRole('button', { name: 'Upload', exact: true })).toBeDisabled();
	await dialog.getByLabel('File').setInputFiles({
		name: 'Prices.html',
		mimeType: 'text/html',
		buffer: Buffer.from('<h2>Prices</h2><p>Four <b>euros</b></p>')
	});
	await expect(dialog.getByLabel('Folder').locator('option:checked')).toHaveText('Old drafts');
	await dialog.getByRole('button', { name: 'Upload', exact: true }).click();
	await expect(main.getByRole('status')).toContainText(
		'Processing document… This page will update automatically.'
	);
	await main.getByRole('button', { name: 'Edit', exact: true }).click();
	await expect(main.getByLabel('Document content, Markdown')).not.toBeEditable();
	await main.getByRole('button', { name: 'Rename document' }).click();
	await main.getByLabel('Title').fill('Price list');
	await main.getByRole('button', { name: 'Save' }).click();
	await expect(main.getByText('Saved')).toBeVisible();
	await expect(main.getByLabel('Document content, Markdown')).toHaveValue(
		'## Prices\n\nFour **euros**',
		{ timeout: 20_000 }
	);
	await expect(main.getByRole('heading', { level: 1 })).toHaveText('Price list');
});

test('documents are filed, found, exported and deleted', async ({ app }) => {
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');
	const row = (name: string) => main.getByRole('listitem').filter({ hasText: name });
	const folder = (name: string) => main.getByRole('button', { name: new RegExp(`^${name} \\d`) });
	const path = main.getByRole('navigation', { name: 'Folder path' });
	await app.goto('/documents');

	await main.getByRole('button', { name: 'New folder' }).click();
	await app.keyboard.press('Enter');
	await expect(dialog.getByRole('alert')).toHaveText('Give the folder a name.');
	await dialog.getByLabel('Folder name').fill(' Evenings ');
	await dialog.getByRole('button', { name: 'Create folder' }).dblclick();
	await expect(folder('Evenings')).toHaveCount(1);

	await row('A good evening').dragTo(folder('Evenings'));
	await expect(folder('Evenings')).toContainText('1 documents');
	await expect(row('A good evening')).toBeHidden();
	await main.getByRole('button', { name: 'Move “Names for the house plants”' }).click();
	await dialog.getByLabel('Destination').selectOption('Evenings');
	await dialog.getByRole('button', { name: 'Move' }).click();
	await expect(folder('Evenings')).toContainText('2 documents');

	await folder('Evenings').click({ button: 'right' });
	await app.getByRole('menuitem', { name: 'Delete folder' }).click();
	await expect(dialog).toContainText('2 document(s)');
	await expect(dialog.getByRole('button', { name: 'Delete folder' })).toBeDisabled();
	await app.keyboard.press('Escape');

	await folder('Evenings').click();
	await expect(path.locator('[aria-current]')).toHaveText('Evenings');
	await main.getByLabel('Search documents').fill('PLANTS');
	await expect(row('A good evening')).toBeHidden();
	const downloading = app.waitForEvent('download');
	await main.getByRole('button', { name: 'Export “Names for the house plants”' }).click();
	const file = await downloading;
	expect(file.suggestedFilename()).toBe('Names for the house plants.md');
	expect(await readFile(await file.path(), 'utf8')).toContain('- Gustav');
	await main.getByRole('button', { name: 'Delete “Names for the house plants”' }).click();
	await dialog.getByRole('button', { name: 'Delete document' }).click();
	await expect(main.getByText('No documents match “PLANTS”')).toBeVisible();
	await main.getByRole('button', { name: 'Clear search' }).click();
	await expect(row('A good evening')).toBeVisible();

	await app.keyboard.press('Alt+ArrowLeft');
	await expect(folder('Evenings')).toContainText('1 documents');
	await app.keyboard.press('Alt+ArrowLeft');
	await app.keyboard.press('Alt+ArrowRight');
	await expect(row('A good evening')).toBeVisible();
	await expect(app).toHaveURL(/\/documents$/);
});

test('what can’t be read never looks empty, and other requests don’t wait for it', async ({
	app,
	person
}) => {
	const main = app.getByRole('main');
	const isBroken = { documents: true, folders: true };
	await app.route(/\/api\/v1\/documents\/folders/, (route) =>
		isBroken.folders ? route.fulfill({ status: 500 }) : route.fallback()
	);
	await app.route(/\/api\/v1\/documents\?/, (route) =>
		isBroken.documents ? route.fulfill({ status: 500 }) : route.fallback()
	);
	// Silent for good
	await app.route(/\/api\/v1\/(projects|notifications)/, () => {});
	await app.goto('/documents?create=true&project_id=7');
	await expect(app.getByRole('dialog').getByRole('button', { name: 'Journal' })).toBeEnabled();
	await app.keyboard.press('Escape');
	await expect(main.getByRole('alert')).toContainText(
		'Could not load your documents. Failed to fetch documents'
	);
	isBroken.documents = false;
	await main.getByRole('button', { name: 'Try again' }).click();
	await expect(main.getByRole('link', { name: /A good evening/ })).toBeVisible();
	await expect(main.getByRole('alert')).toContainText('Could not load your folders.');
	isBroken.folders = false;
	await main.getByRole('button', { name: 'Try again' }).click();
	await expect(main.getByRole('button', { name: /^Reading/ })).toBeVisible();

	// Somebody else wrote there while this text waited
	await main.getByRole('link', { name: /A good evening/ }).click();
	await main.getByRole('button', { name: 'Edit', exact: true }).click();
	const text = main.getByLabel('Document content, Markdown');
	await app.route('**/api/v1/documents/*', (route) =>
		route.request().method() === 'PATCH' ? route.abort() : route.fallback()
	);
	await text.fill('Mine');
	await expect(main.getByRole('alert')).toContainText("Can't reach Quillora");
	const page = app.url();
	const address = page.replace('/documents', '/api/v1/documents');
	await app.goto('/favicon.png');
	const headers = await headersOf(app.request, person);
	await app.request.patch(address, { headers, data: { content_markdown: 'Theirs' } });
	await app.goto(page);
	await expect(main.getByRole('alert')).toContainText('This text was changed elsewhere');
	await expect(main.getByText('Mine')).toBeVisible();
	await app.unroute('**/api/v1/documents/*');
	await main.getByRole('button', { name: 'Save' }).click();
	await expect(main.getByText('Saved')).toBeVisible();
	const { content_markdown } = await (await app.request.get(address, { headers })).json();
	expect(content_markdown).toBe('Mine');
});
