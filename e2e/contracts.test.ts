/*
 * Takes the list of contracts through its daily use: paging, filtering, archiving, deleting,
 * downloading, and the three ways to a new contract by prompt, copy or upload. The tests work on
 * the page by its visible names and use routes to make the backend fail, stall or recover at a
 * chosen moment. What they watch for is that a failure is told apart from an empty list, that a
 * prompt survives a reload, and that a second Enter makes no second contract. Row counts include
 * the heading row, so they are one higher than the number of contracts. The long first test
 * depends on its order, as each archiving or filter changes the numbers that follow.
 */
import { readFile } from 'node:fs/promises';
import { expect, test } from './test.ts';

const menus = 'Printed menus for Holm Coffee';

test.describe('a list', () => {
	// Makes the list 21 contracts long, one more than the 20 that fit on a page, so the second
	// page holds a single row.
	test.use({ details: { contracts: 16 } });

	test('is searched, paged, exported, archived and emptied', async ({ app }) => {
		const main = app.getByRole('main');
		const dialog = app.getByRole('dialog');
		const row = (title: string) => main.getByRole('row').filter({ hasText: title });
		// What a page can do without never holds it up
		await app.route('**/api/v1/meetings/*', () => {});

		await app.goto('/contracts');
		// The request for the meeting is never answered, so the row has to make do with the
		// meeting's number.
		await expect(row('Website for Holm Coffee')).toContainText(/From Meeting \d+/);
		await expect(main.getByText('Showing 1–20 of 21')).toBeVisible();
		await main.getByRole('button', { name: 'Next' }).click();
		await expect(main.getByText('Showing 21–21 of 21')).toBeVisible();
		await expect(main.getByRole('row')).toHaveCount(2);

		// The last one of its page
		await main.getByRole('button', { name: 'Archive', exact: true }).click();
		await dialog.getByRole('button', { name: 'Archive contract' }).click();
		await expect(dialog).toBeHidden();
		// 21 − 1 leaves 20 contracts, and with them there is no second page any more. The list has
		// to go back to the first, with 20 rows and the heading, and not stay on an empty page.
		await expect(main.getByRole('row')).toHaveCount(21);
		await expect(main.getByRole('navigation', { name: 'Contract pages' })).toBeHidden();

		const saved = app.waitForEvent('download');
		await row(menus).getByRole('button', { name: 'PDF' }).click();
		// A PDF begins with these five bytes. An error message saved under the name of a file
		// would not.
		expect((await readFile(await (await saved).path())).subarray(0, 5).toString()).toBe('%PDF-');

		await main.getByRole('button', { name: 'Filters and search' }).click();
		await main.getByLabel('Search', { exact: true }).fill('menus');
		await app.keyboard.press('Enter');
		await expect(main.getByRole('row')).toHaveCount(2);
		await main.getByLabel('Status').selectOption('Active');
		// The menus match the search but not the status, so both filters apply at once.
		await expect(main.getByText('No contract matches these filters')).toBeVisible();
		await main.getByRole('button', { name: 'Clear filters' }).click();
		// The archived contract isn't counted: 20, not 21.
		await expect(main.getByText('20 contracts')).toBeVisible();

		await main.getByLabel('Include archived contracts').check();
		// The checkbox and this button show the same state, so ticking the one has to press the
		// other.
		await expect(main.getByRole('button', { name: 'Archived' })).toHaveAttribute(
			'aria-pressed',
			'true'
		);
		await row('Keys to the second shop').getByRole('button', { name: 'Unarchive' }).click();
		// This view holds the archived contracts, so a row leaves it when it is unarchived.
		// “General” leads back to the others.
		await expect(row('Keys to the second shop')).toBeHidden();
		await main.getByRole('button', { name: 'General' }).click();
		await row(menus).getByRole('button', { name: 'Delete' }).click();
		await expect(dialog).toContainText(`“${menus}”, every saved version of it`);
		await dialog.getByRole('button', { name: 'Delete contract' }).click();
		await expect(row(menus)).toBeHidden();
		await row('Website for Holm Coffee').getByRole('button', { name: 'Edit' }).click();
		await expect(app).toHaveURL(/\/contracts\/\d+\/editor$/);
	});
});

test('three sentences become a contract, in spite of failures, a reload and a second Enter', async ({
	app
}) => {
	const dialog = app.getByRole('dialog');
	const create = app.getByRole('button', { name: 'New', exact: true });
	let isDown = true;
	let made = 0;
	// The pattern ends right after “contracts” or “draft”. The list is asked for with a slash and
	// a query behind it, so it loads even while `isDown` is true.
	await app.route(/\/api\/v1\/contracts(\/draft)?$/, async (route) => {
		if (isDown) return route.fulfill({ status: 500, json: { detail: 'The assistant sleeps' } });
		// Counts the contracts that are really created. Requests for a draft, and those refused
		// while `isDown`, don't add to it.
		if (!route.request().url().endsWith('draft')) made++;
		return route.continue();
	});

	await app.goto('/contracts');
	// Opened twice, since a dialog that was cancelled has to open again from the same menu. The
	// word goes into the message of a failed expectation and tells which round it was.
	for (const time of ['first', 'second']) {
		await create.click();
		await app.getByRole('menuitem', { name: 'New Contract' }).click();
		await expect(dialog, time).toContainText('Create a contract from a prompt');
		await dialog.getByRole('button', { name: 'Cancel' }).click();
		await expect(dialog).toBeHidden();
	}
	await app.getByRole('main').getByRole('button', { name: 'New contract' }).click();
	await dialog.getByRole('button', { name: 'Generate draft' }).click();
	await expect(dialog.getByRole('alert')).toHaveText(
		'Please add a short prompt to generate the draft.'
	);
	await dialog.getByLabel('Prompt').fill('Weber Print makes 400 menus. They cost 300 euros.');
	await dialog.getByRole('button', { name: 'Generate draft' }).click();
	// The words are the backend's own, from `detail`, and not a general message.
	await expect(dialog.getByRole('alert')).toHaveText('The assistant sleeps');
	await app.reload();
	// The dialog is open again after the reload, with the prompt in it, without anybody pressing a
	// button.
	await expect(dialog.getByLabel('Prompt')).toHaveValue(/^Weber Print/);
	isDown = false;
	await dialog.getByLabel('Title').press('Enter');
	// The second Enter comes while the first is still being worked on or the editor is opening.
	// `made` shows that it creates nothing.
	await app.keyboard.press('Enter');
	await expect(app).toHaveURL(/\/contracts\/\d+\/editor$/);
	expect(made).toBe(1);
	await app.goto('/contracts');
	// The test gave no title. The contract is listed with the words of the prompt's first
	// sentence.
	await expect(app.getByRole('cell', { name: 'Weber Print makes 400 menus' })).toBeVisible();
	await app.getByRole('main').getByRole('button', { name: 'New contract' }).click();
	await expect(dialog.getByLabel('Prompt')).toHaveValue('');
});

test('a copy is prefilled, a file is uploaded, and nobody is pulled back', async ({ app }) => {
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');

	await app.goto('/contracts');
	const answer = await app.waitForResponse(/contracts\/\?/);
	const { contracts } = await answer.json();
	// Takes the id from the page's own request for the list, as it isn't known beforehand.
	const { id } = contracts.find(({ title }: { title: string }) => title === menus);
	await app.goto(`/contracts?prompt=1&copy_from_contract=${id}`);
	// The address alone opens the dialog and fills it from the chosen contract: title, type and
	// the beginning of a prompt.
	await expect(dialog.getByLabel('Title')).toHaveValue(`Follow-up: ${menus}`);
	await expect(dialog.getByLabel('Contract type')).toHaveValue('sales');
	await expect(dialog.getByLabel('Prompt')).toHaveValue(
		`Use the same parties and billing terms as "${menus}". Draft a new agreement for:`
	);
	await dialog.getByRole('button', { name: 'Close' }).click();

	await main.getByRole('button', { name: 'Upload' }).click();
	const file = dialog.getByLabel('Choose file');
	// With an empty type and the same bytes for both files, the name has to decide: “keys.zip” is
	// refused and “KEYS.TXT” is taken, so capitals make no difference.
	const sent = { mimeType: '', buffer: Buffer.from('Two keys for the shop.') };
	await file.setInputFiles({ ...sent, name: 'keys.zip' });
	await expect(dialog.getByRole('alert')).toHaveText(
		'keys.zip is not a document type we can read.'
	);
	await expect(dialog.getByRole('button', { name: 'Upload and create' })).toBeDisabled();
	await file.setInputFiles({ ...sent, name: 'KEYS.TXT' });
	await expect(dialog.getByRole('alert')).toBeHidden();
	let goOn = () => {};
	// The function given to a Promise runs at once, so `goOn` is the real `resolve` before the
	// route can be reached.
	const held = new Promise<void>((resolve) => (goOn = resolve));
	await app.route('**/contracts/upload', async (route) => {
		await held;
		await route.continue();
	});
	const uploaded = app.waitForResponse('**/contracts/upload');
	await dialog.getByRole('button', { name: 'Upload and create' }).click();
	// Closing the dialog and leaving the page must not cancel the upload, which is still held by
	// the route.
	await app.keyboard.press('Escape');
	await expect(dialog).toBeHidden();
	await app.getByRole('link', { name: 'Projects' }).click();
	await expect(main.getByRole('heading', { name: 'Projects' })).toBeVisible();
	// Let go only when the other page is showing, so the upload ends while somebody is elsewhere.
	// The contract is still found in the list later.
	goOn();
	expect((await uploaded).status()).toBe(201);
	await app.getByRole('link', { name: 'Contracts' }).click();
	await expect(main.getByRole('row').filter({ hasText: 'KEYS' })).toBeVisible();
});

test('what can’t be loaded or changed says so, and looks neither empty nor done', async ({
	app
}) => {
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');
	let status = 500;
	// Covers the list as well as what is done to one contract. The variable is read at each
	// request, so assigning to it breaks or repairs all of them from then on.
	await app.route('**/api/v1/contracts/**', (route) =>
		status === 200 ? route.continue() : route.fulfill({ status, json: { detail: 'No.' } })
	);
	await app.goto('/contracts');
	await expect(main.getByRole('alert')).toContainText('Could not load your contracts. No.');
	// A list that could not be loaded must not look like one with nothing in it.
	await expect(main.getByText('No contracts yet')).toBeHidden();
	status = 200;
	await main.getByRole('button', { name: 'Try again' }).click();
	const row = main.getByRole('row').filter({ hasText: menus });
	await expect(row).toBeVisible();

	status = 500;
	await row.getByRole('button', { name: 'Archive' }).click();
	await dialog.getByRole('button', { name: 'Archive contract' }).click();
	// The dialog stays open with the reason in it, and the row stays in the list, since nothing
	// was archived.
	await expect(dialog.getByRole('alert')).toContainText('Could not archive this contract. No.');
	await dialog.getByRole('button', { name: 'Cancel' }).click();
	await row.getByRole('button', { name: 'PDF' }).click();
	await expect(main.getByRole('alert')).toContainText('Could not download that PDF. No.');
	await expect(row).toBeVisible();
});
