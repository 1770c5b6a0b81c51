/*
 * Leads one person through a whole day in a single page, where each subject uses what earlier ones
 * left behind. An imported recording becomes a meeting, captured thoughts become a task and a
 * document, and search, assistant and contract then have to find these again. The steps therefore
 * cannot change places, and names such as 'Harbour party' must stay the same throughout. Script
 * errors and 404 answers are gathered from the start and judged at the very end.
 */
import { readFile } from 'node:fs/promises';
import { expect, logIn, test } from './test.ts';

/**
 * Resolved from this file, so the test may be started from any directory.
 */
const sample = new URL('../local-backend/media/samples/screen.mp4', import.meta.url);
/**
 * Typed as part of one capture and later expected as titles, so these words must come back
 * unchanged.
 */
const LANTERNS = 'order the blue lanterns';
const WORKSHOP = 'a lantern workshop for children';

test('a day: each subject goes on with what the others made', async ({ page, person }) => {
	const main = page.getByRole('main');
	const dialog = page.getByRole('dialog');
	// Must be exact: 'New' would otherwise fit 'New contract' as well.
	const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
	const open = (name: string) => page.getByRole('link', { name, exact: true }).click();
	const heading = (name: string) => page.getByRole('heading', { level: 1, name, exact: true });
	const missing: string[] = [];
	const errors: string[] = [];
	page.on('pageerror', ({ message }) => errors.push(message));
	page.on('response', (answer) => {
		// Keeps the path alone, without origin and query, so that a failing test prints a short
		// list.
		if (answer.status() === 404) missing.push(new URL(answer.url()).pathname);
	});
	// Runs before the page's own scripts at every load, so it has to be set up before the first
	// `goto`. The `app` fixture, which sets the same values, is not used here.
	await page.addInitScript(() => {
		localStorage.setItem('push_prompt_settled', 'true');
		localStorage.setItem('ql_dismissed_experiments', '["calls","weekly-digest"]');
	});

	await page.goto('/');
	await logIn(page, person);

	await press('New');
	await page.getByRole('menuitem', { name: 'New Meeting' }).click();
	await page.getByRole('button', { name: 'Import file' }).click();
	await press('Next step');
	// The meeting takes its title from the file name without the ending: 'Harbour party.mp4'
	// becomes 'Harbour party'.
	await page.locator('input[type=file]').setInputFiles({
		name: 'Harbour party.mp4',
		mimeType: 'video/mp4',
		buffer: await readFile(sample)
	});
	await press('Start Processing');
	await press('Continue');
	await expect(heading('Harbour party')).toBeVisible();

	// While the recording is worked on
	await press('New');
	await page.getByRole('menuitem', { name: 'Quick Capture' }).click();
	await dialog.getByRole('button', { name: 'Text', exact: true }).click();
	// One text with two thoughts, which must be taken apart into a task and an idea, each without
	// its opening word.
	await page.keyboard.type(`Todo ${LANTERNS}. Idea: ${WORKSHOP}`);
	await dialog.getByRole('button', { name: 'Process Capture' }).click();
	await expect(dialog).toBeHidden();
	for (const [thought, direction] of [
		[LANTERNS, 'Turn it into a task'],
		[WORKSHOP, 'Write a first draft']
	] as const) {
		// Each thought is given one direction, which decides whether search later lists it as a
		// task or as a document.
		await open('Flow');
		await page.getByRole('button', { name: /^Captured \d/ }).click();
		await main.getByRole('button', { name: thought }).first().click();
		await press(direction);
		await press('Allow 1 direction');
	}
	await expect(main.getByText('is among your documents').first()).toBeVisible();
	await press('Previous branch');
	await main.getByRole('link', { name: `Document: "${WORKSHOP}"` }).click();
	await expect(heading(WORKSHOP)).toBeVisible();
	await expect(main.getByText('Created from atom')).toBeVisible();

	// One word fits both 'lanterns' and 'lantern workshop'; the kind at the end of each option
	// tells them apart.
	await page.getByRole('combobox', { name: 'Search your mind' }).fill('lantern');
	await expect(page.getByRole('option', { name: `${WORKSHOP} Document` })).toBeVisible();
	await page.getByRole('option', { name: `${LANTERNS} Task` }).click();
	await expect(heading(LANTERNS)).toBeVisible();

	await open('Meetings');
	await main.getByRole('link', { name: 'Harbour party' }).first().click();
	await press('summary');
	await expect(main.getByRole('heading', { name: 'Key points' })).toBeVisible();
	await open('Ask assistant');
	// With the caret at the end and a space in front, the question follows whatever the box
	// already holds.
	await main.getByRole('textbox', { name: 'Message the assistant' }).press('End');
	await page.keyboard.type(' what is open?');
	await page.keyboard.press('Enter');
	await expect(main.getByRole('list', { name: 'Messages' })).toContainText('“Harbour party”');

	// Back to the meeting, so that the contract is drafted from it; its row says 'From Harbour
	// party' further down.
	await page.goBack();
	await press('New contract');
	await press('Generic');
	await press('Draft anyway');
	await expect(page).toHaveURL(/\/contracts\/\d+\/editor$/);
	await press('PDF');
	// Waits from before the click, or a quick download would be missed.
	const saved = page.waitForEvent('download');
	await dialog.getByRole('button', { name: 'Export anyway' }).click();
	// A PDF begins with these five characters, so an error text saved as a file would not pass.
	expect((await readFile(await (await saved).path())).subarray(0, 5).toString()).toBe('%PDF-');
	await open('Back');
	await expect(main.getByRole('row').filter({ hasText: 'From Harbour party' })).toBeVisible();

	await open('Projects');
	await main.getByRole('link', { name: 'Printed menus' }).click();
	await main.getByRole('link', { name: 'Settings' }).click();
	await main.getByLabel('Team', { exact: true }).selectOption('Design');
	// Saving alone does not share the project yet: a dialog asks first.
	await press('Save team');
	await dialog.getByRole('button', { name: 'Share project' }).click();
	await expect(main.getByText('Via Design')).toBeVisible();

	await press('Log out');
	await expect(page.getByRole('button', { name: 'Sign in' })).toBeVisible();
	expect(errors).toEqual([]);
	// Nobody has set up a fund yet
	expect(missing.filter((path) => !path.includes('opportunity-funds'))).toEqual([]);
});
