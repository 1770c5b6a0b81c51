import type { Page } from '@playwright/test';
import { expect, test } from './test.ts';

const card = (page: Page, name: string | RegExp) =>
	page.getByRole('main').getByRole('article', { name });

async function capture(page: Page, text: string) {
	await page.getByRole('textbox', { name: 'Your thought' }).fill(text);
	await page.getByRole('button', { name: 'Process Capture' }).click();
}

test('a capture is worked through on its own page', async ({ app }) => {
	await app.goto('/capture?mode=text');
	const recent = app.getByRole('complementary', { name: 'Recent captures' });
	await expect(recent.getByRole('listitem')).toHaveCount(5);

	await capture(app, 'Todo call Ada tomorrow. Who brings the cake? We met at the lake.');
	await expect(app.getByText('Captured. 2 items below.')).toBeVisible();
	await expect(card(app, 'call Ada tomorrow')).toBeInViewport();
	await expect(recent.getByRole('listitem')).toHaveCount(5);
	await expect(recent).toContainText('Who brings the cake?');

	const commits = '**/api/v1/atoms/*/commit';
	await app.route(commits, (route) => route.fulfill({ status: 500 }));
	await card(app, 'call Ada').getByRole('button', { name: 'Schedule for tomorrow' }).click();
	await expect(app.getByText('Could not create that task.')).toBeInViewport();
	await app.unroute(commits);
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByText('Task created. You can find it in your Tasks list.')).toBeVisible();
	await expect(card(app, 'call Ada')).toBeHidden();

	await card(app, 'cake').getByRole('button', { name: 'Delete capture' }).click();
	await app.getByRole('dialog').getByRole('button', { name: 'Delete capture' }).click();
	await expect(app.getByText('Capture deleted.')).toBeVisible();
	await expect(app.getByText('Who brings the cake?')).toHaveCount(0);
});

test('a note is split into tagged tasks', async ({ app }) => {
	await app.goto('/capture?mode=text');
	await capture(app, 'The garden was lovely. The pond was frozen.');
	const note = card(app, 'garden');
	await expect(note).toContainText('65% confidence');
	await note.getByRole('button', { name: 'Split into tasks + archive' }).click();

	const dialog = app.getByRole('dialog', { name: 'Split into tasks' });
	await dialog.getByLabel('Tags (optional)').fill(' garden, , winter ');
	await app.reload();
	await expect(dialog.getByLabel('Tags (optional)')).toHaveValue(' garden, , winter ');
	const splits = '**/api/v1/atoms/*/split';
	await app.route(splits, (route) => route.abort());
	await dialog.getByRole('button', { name: 'Split into tasks' }).click();
	await expect(dialog.getByRole('alert')).toContainText('Could not split that capture into tasks.');
	await app.unroute(splits);

	const sent = app.waitForRequest(splits);
	await dialog.getByRole('button', { name: 'Try again' }).click();
	expect((await sent).postDataJSON()).toEqual({
		tags: ['garden', 'winter'],
		archive_original: true
	});
	await expect(app.getByText('Created 2 tasks and archived the capture.')).toBeVisible();
	await expect(note).toBeHidden();
});

test('check-in empties the inbox', async ({ app }) => {
	await app.goto('/checkin');
	const filter = app.getByRole('group', { name: 'Filter captures' });
	await filter.getByRole('button', { name: 'Pending 6' }).click();
	await expect(app.getByText('You have 6 thoughts waiting for action.')).toBeVisible();

	await card(app, /revised scope/)
		.getByRole('button', { name: 'Defer' })
		.click();
	await expect(app.getByText(/^Task created from “Send Maria/)).toBeVisible();
	await expect(card(app, /trial teams/).getByRole('heading')).toBeFocused();

	const workshop = card(app, /workshop/);
	const deletions = '**/api/v1/atoms/*';
	await workshop.getByRole('button', { name: 'Delete capture' }).click();
	await app.route(deletions, (route) => route.fulfill({ status: 500 }));
	await app.getByRole('dialog').getByRole('button', { name: 'Delete capture' }).click();
	await expect(app.getByRole('alert')).toContainText('It is still in your captures.');
	await expect(workshop).toBeVisible();
	await app.unroute(deletions);
	await app.route(deletions, async (route) => {
		await route.fetch();
		await route.abort();
	});
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByRole('alert')).toContainText("Can't reach Quillora");
	await app.unroute(deletions);
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(workshop).toBeHidden();
	await expect(filter.getByRole('button', { name: 'Pending 4' })).toBeVisible();
});

test('check-in never takes unread captures for none', async ({ app }) => {
	const lists = '**/api/v1/atoms?*';
	await app.route(lists, (route) => route.fulfill({ status: 500 }));
	await app.goto('/checkin');
	await expect(app.getByRole('alert')).toContainText('Couldn’t load your captures.');
	await expect(app.getByText('all caught up')).toBeHidden();
	await expect(app.getByRole('button', { name: 'Pending', exact: true })).toBeVisible();
	await app.unroute(lists);
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByText('You have 6 thoughts waiting for action.')).toBeVisible();

	// Silent, it holds up neither page
	await app.route('**/api/v1/**', () => {});
	await app.reload();
	await expect(app.getByText('Loading your captures…')).toBeVisible();
	await app.goto('/capture?mode=text');
	await expect(app.getByRole('main').getByRole('textbox', { name: 'Your thought' })).toBeVisible();
	await expect(app.getByText('No recent captures')).toBeHidden();
});
