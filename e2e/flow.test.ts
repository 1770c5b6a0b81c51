import type { Page } from '@playwright/test';
import { expect, test } from './test.ts';

const card = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text });
const tab = (page: Page, name: string) =>
	page.getByRole('group', { name: 'Thoughts to show' }).getByRole('button', { name });

async function act(page: Page, text: string, action: string) {
	await card(page, text).hover();
	await card(page, text).getByRole('button', { name: action }).click();
}

async function archive(page: Page, text: string, note = '') {
	await act(page, text, 'Archive');
	const dialog = page.getByRole('dialog', { name: 'Archive thought' });
	await expect(dialog.getByRole('textbox')).toBeFocused();
	await page.keyboard.type(note);
	await page.keyboard.press('Control+Enter');
	await expect(dialog).toBeHidden();
}

test('a captured thought turns up and is worked until it is done', async ({ app }) => {
	await app.goto('/flow');
	await app.getByRole('button', { name: 'Text', exact: true }).click();
	await app.getByRole('textbox', { name: 'Your thought' }).fill('Todo water the ferns');
	await app.getByRole('button', { name: 'Process Capture' }).click();
	await expect(app.getByRole('button', { name: 'Microphone Capture' })).toBeVisible();

	await tab(app, 'Captured').click();
	await expect(card(app, 'ferns')).toContainText('just now');
	await card(app, 'ferns').hover();
	await card(app, 'ferns').getByRole('button', { name: 'Advance' }).dblclick();
	await expect(card(app, 'ferns')).toBeHidden();
	// The second click doesn't reach the thought that moved up
	await expect(tab(app, 'Captured')).toContainText('6');
	await tab(app, 'Active').click();
	await act(app, 'ferns', 'Complete');
	await expect(card(app, 'ferns').getByRole('img', { name: 'Completed' })).toBeVisible();
	await app.reload();
	await expect(card(app, 'ferns').getByRole('img', { name: 'Completed' })).toBeVisible();

	await act(app, 'ferns', 'Delete');
	const dialog = app.getByRole('dialog', { name: 'Delete thought' });
	await expect(dialog).toContainText('Delete “water the ferns”? This cannot be undone.');
	const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
	await app.route('**/api/v1/atoms/*', async (route) => {
		await answered;
		await route.continue();
	});
	await dialog.getByRole('button', { name: 'Delete' }).click();
	await expect(card(app, 'ferns')).toHaveCount(0);
	await expect(card(app, 'pricing options')).toBeVisible();
	answer();
	await expect(card(app, 'pricing options').getByRole('button').first()).toBeFocused();
});

test('a refused archive brings back that thought alone, and can be tried again', async ({
	app
}) => {
	await app.goto('/flow');
	await tab(app, 'All').click();
	const titles = app
		.getByRole('listitem')
		.getByRole('button', { name: /Captured|Processing|Completed/ });
	await expect(titles).toHaveCount(12);
	const before = await titles.allTextContents();

	const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
	const notes: unknown[] = [];
	await app.route('**/commit', async (route) => {
		notes.push(route.request().postDataJSON().action.args);
		if (notes.length > 1) return route.continue();
		await answered;
		await route.fulfill({ status: 503 });
	});
	await archive(app, 'revised scope', ' Sent by post ');
	await expect(card(app, 'revised scope')).toBeHidden();
	await archive(app, 'customer quote', '  ');
	await expect(card(app, 'customer quote')).toBeHidden();
	await expect(card(app, 'pricing options').getByRole('button').first()).toBeFocused();
	answer();

	const error = app.getByRole('alert').filter({ hasText: 'HTTP 503' });
	await expect(error).toBeVisible();
	await expect(titles).toHaveText(before.filter((text) => !text.includes('customer quote')));
	await app.getByRole('button', { name: 'Dismiss error' }).click();
	await expect(error).toBeHidden();
	// The refused note is still there
	await archive(app, 'revised scope');
	await expect(card(app, 'revised scope')).toBeHidden();
	expect(notes).toEqual([{ note: 'Sent by post' }, {}, { note: 'Sent by post' }]);
});

test.describe('with more thoughts than a page holds', () => {
	test.use({ details: { atoms: 110, has_captured_before: false, flow_tutorial_completed: true } });

	test('“Load more” skips none when some were archived meanwhile', async ({ app }) => {
		await app.goto('/flow');
		await tab(app, 'All').click();
		for (const title of ['Ask Maria about the budget', 'Call Maria about the budget'])
			await archive(app, title);
		await app.getByRole('button', { name: 'Load more (60 still to come)' }).click();
		await expect(app.getByRole('listitem').nth(48).getByRole('button').first()).toBeFocused();
		await app.getByRole('button', { name: 'Load more (10 still to come)' }).click();
		await expect(tab(app, 'All')).toHaveText('All 108');
		await expect(app.getByRole('button', { name: 'Load more' })).toBeHidden();
		await expect(app.getByRole('listitem')).toHaveCount(108);
	});
});

test('a recording plays, and is transcribed again in another language', async ({ app }) => {
	await app.goto('/flow');
	await tab(app, 'All').click();
	const deleted = card(app, 'steering group');
	await deleted.getByRole('button', { name: 'Show transcript' }).click();
	await deleted.getByRole('button', { name: 'Play the original recording' }).click();
	await expect(deleted.getByRole('alert')).toHaveText(
		'This recording was deleted and is no longer available.'
	);

	const said = card(app, 'trial teams');
	await said.getByRole('button', { name: 'Show transcript' }).click();
	await said.getByRole('button', { name: 'Play the original recording' }).click();
	await expect
		.poll(() => said.locator('audio').evaluate((audio: HTMLAudioElement) => audio.currentTime))
		.toBeGreaterThan(0);

	await said.getByRole('button', { name: 'Wrong language?' }).click();
	await said.getByRole('combobox', { name: 'Capture language' }).selectOption('German');
	await said.getByRole('button', { name: 'Retranscribe' }).click();
	await expect(app.getByText(/^Re-transcribed/)).toBeVisible();
	await expect(said).toBeHidden();
});

test.describe('a newcomer', () => {
	test.use({ details: { has_captured_before: false, flow_tutorial_completed: false } });

	test('is shown around once', async ({ app }) => {
		await app.goto('/flow');
		await expect(app.getByRole('dialog', { name: 'Welcome to Flow!' })).toBeVisible();
		await app.getByRole('button', { name: 'Next' }).click();
		await expect(app.getByRole('dialog', { name: 'Step 1: Quick Capture' })).toBeVisible();
		const told = app.waitForResponse('**/complete-flow-tutorial');
		await app.keyboard.press('Escape');
		await expect(app.getByRole('dialog')).toBeHidden();
		await told;

		const known = app.waitForResponse('**/users/me');
		await app.reload();
		await known;
		await app.getByRole('button', { name: 'View captured' }).click();
		await expect(app.getByText('Inbox clear')).toBeVisible();
	});
});
