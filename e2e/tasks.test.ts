/*
 * The task list is exercised here in the browser: grouping, searching, editing in place, creating,
 * archiving, deleting and acting on several tasks at once. Tasks that come with the test's person
 * are found by words from their titles, through helpers that return locators. A locator looks the
 * row up again at each use, so it survives a redraw but stops matching once the words it searches
 * for are renamed away. Refusals limited by `times` let the first attempt fail and the second
 * succeed, so the number of requests an action makes matters.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test } from './test.ts';

/**
 * The text is matched as a substring and without regard to case. It works only where the list is a
 * table; on a narrow screen tasks are list items.
 */
const row = (page: Page, text: string) => page.getByRole('row').filter({ hasText: text });
/**
 * Counts tasks without the header, which is a row as well.
 */
const titles = (page: Page) => page.getByRole('button', { name: /^Edit the title/ });
const toast = (page: Page, text: string) => page.getByRole('alert').filter({ hasText: text });

async function choose(page: Page, menu: string, item: string) {
	// The menu's button is found by the text on it, the entry by its role as one of several
	// exclusive choices.
	await page.locator('button[aria-haspopup=menu]').filter({ hasText: menu }).click();
	await page.getByRole('menuitemradio', { name: item }).click();
}

test('the list says why each task matters, and lets it be put right in place', async ({ app }) => {
	await app.goto('/tasks?create=true');
	const dialog = app.getByRole('dialog', { name: 'New task' });
	await expect(dialog).toBeVisible();
	// The parameter opens the dialog and is then dropped from the address.
	await expect(app).toHaveURL('/tasks');
	await dialog.getByRole('button', { name: 'Close add task' }).click();

	// Without groups the rows form one plain list, so row 0 is the header and row 1 the first
	// task.
	await choose(app, 'Group', 'None');
	await expect(app).toHaveURL('/tasks?group=none');
	await expect(app.getByText(/^Page 1 of 2 \(\d+ tasks\)$/)).toBeVisible();
	await expect(app.getByRole('row').nth(1)).toContainText('1 day overdue');
	await expect(row(app, 'Confirm the photographer')).toContainText('Due tomorrow');
	await expect(row(app, 'start page')).toContainText('You flagged this');
	await app.getByRole('button', { name: 'Next' }).click();
	await expect(app.getByText(/^Page 2 of 2/)).toBeVisible();
	// The search starts from page 2 and leaves a single task, so the list has to return to its
	// first page to show it. Capitals make no difference.
	await app.getByLabel('Search tasks').fill('PRINTING');
	await expect(titles(app)).toHaveCount(1);
	await expect(app.getByRole('row').nth(1)).toContainText('Added 16 days ago, no deadline');
	await app.getByRole('button', { name: 'Clear 1 filter' }).click();

	// The title: refused once, after a look at the stored one, it stays in the editor
	const invoice = row(app, 'invoice');
	// Saving a title takes two requests, a look at the stored title and then the change. Both are
	// refused, which uses up the handler, so the second Enter succeeds.
	await app.route('**/api/v1/tasks/*', (route) => route.fulfill({ status: 500 }), { times: 2 });
	// The click must focus the editor and select its text, because what is typed next replaces the
	// old title instead of adding to it.
	await invoice.getByRole('button', { name: 'Send the invoice' }).click();
	await app.keyboard.type('Send the bill');
	await app.keyboard.press('Enter');
	const alert = app.getByRole('alert').filter({ hasText: 'Could not save the new title.' });
	await expect(alert).toBeVisible();
	await expect(app.getByLabel('Title', { exact: true })).toHaveValue('Send the bill');
	await app.keyboard.press('Enter');
	// The old locator looks for "invoice", which the new title no longer contains.
	const bill = row(app, 'Send the bill');
	await expect(bill.getByRole('button', { name: 'Send the bill' })).toBeFocused();

	// A refused priority goes back to what it was
	const printer = row(app, 'second offer');
	await app.route('**/api/v1/tasks/*', (route) => route.fulfill({ status: 500 }), { times: 1 });
	const priority = bill.getByLabel(/^Priority/);
	await priority.selectOption('Highest');
	await expect(app.getByText('Could not save the priority.')).toBeVisible();
	// `selectOption` took the visible label, "Highest"; this compares the option's value, which is
	// lower case.
	await expect(priority).toHaveValue('medium');
	// The button in the alert repeats the refused change, and the handler has been used up by
	// then.
	await app.getByRole('alert').filter({ hasText: 'priority' }).getByRole('button').click();
	await expect(priority).toHaveValue('highest');

	// Whoever is given a task takes it to their team
	const photographer = row(app, 'photographer');
	const assignee = photographer.getByLabel(/^Assignee/);
	// Takes the first member of Design other than the person signed in, so that the task has to
	// move to that team.
	const colleague = assignee.locator('optgroup[label="Design"] option:not(:text("You"))').first();
	await assignee.selectOption(await colleague.getAttribute('value'));
	await expect(photographer).toContainText('Team: Design');
	await expect(photographer.getByLabel(/^Team/)).toHaveValue(/\d/);

	await photographer.getByRole('button', { name: /^Archive task/ }).click();
	// An archived task keeps its place until the list is refreshed, so it can be unarchived from
	// the same row.
	await expect(photographer.getByRole('button', { name: /^Unarchive task/ })).toBeVisible();
	await app.getByRole('button', { name: 'Refresh' }).click();
	await expect(photographer).toBeHidden();
	await app.getByLabel('Search tasks').fill('offer');
	await expect(printer).toBeVisible();

	// The reload discards what the page held in memory, so the priority must have been stored.
	await app.reload();
	await expect(bill.getByLabel(/^Priority/)).toHaveValue('highest');
});

test('a new task says when it is outside the filters', async ({ app }) => {
	await app.goto('/tasks/new');
	await app.getByRole('link', { name: 'New task' }).click();
	const dialog = app.getByRole('dialog', { name: 'New task' });
	await dialog.getByRole('button', { name: 'Close add task' }).click();
	await app.getByLabel('Scope').selectOption('Personal');
	await expect(app.getByRole('columnheader', { name: 'Team' })).toBeHidden();
	await app.getByRole('button', { name: 'Create task' }).click();
	await dialog.getByLabel('Title').fill('Call Ann');
	await dialog.getByRole('radio', { name: 'Team' }).check();
	// Both the radio button and the select answer to the label "Team"; the last one is the select.
	await dialog.getByLabel('Team', { exact: true }).last().selectOption('Design');
	await dialog.getByRole('button', { name: 'Create task' }).click();
	await expect(
		toast(app, 'Created "Call Ann". It is outside the current filters, so it is not on this list')
	).toBeVisible();
	await expect(row(app, 'Call Ann')).toBeHidden();
});

test('a teammate asks for a deletion, and the owner decides', async ({ app, person, browser }) => {
	const { colleagues } = person as unknown as { colleagues: { username: string }[] };
	await app.goto('/tasks');
	const mine = row(app, 'typeface');
	await expect(mine).toBeVisible();

	// A separate context keeps its own storage, so both people stay signed in side by side.
	const his = await (await browser.newContext()).newPage();
	await signIn(his, { ...person, username: colleagues[0]!.username });
	await his.goto('/tasks');
	const theirs = row(his, 'typeface');
	await theirs.getByRole('button', { name: /^Delete task/ }).click();
	const dialog = his.getByRole('dialog', { name: 'Ask the owner to delete this?' });
	await dialog.getByRole('button', { name: 'Request deletion' }).click();
	// The task leaves the list of whoever asked at once, while the owner's copy stays and carries
	// the question. Denying it brings the task back for the teammate after a refresh.
	await expect(theirs).toBeHidden();

	await app.getByRole('button', { name: 'Refresh' }).click();
	await expect(mine).toContainText('deleted this');
	await mine.getByRole('button', { name: 'Deny' }).click();
	await expect(mine.getByRole('button', { name: /^Delete task/ })).toBeVisible();
	await his.getByRole('button', { name: 'Refresh' }).click();
	await expect(theirs).toBeVisible();
});

test('a bulk action reaches only what stands in its question', async ({ app }) => {
	await app.goto('/tasks?group=none');
	const box = (text: string) => row(app, text).getByRole('checkbox');
	await box('invoice').click();
	// A new order drops the selection, so the boxes have to be ticked again below.
	await choose(app, 'Sort', 'Priority');
	await expect(toast(app, 'Selection cleared, the list changed')).toBeVisible();
	await choose(app, 'Sort', 'Urgency');

	await box('invoice').click();
	await box('photographer').click();
	await app.route('**/bulk/delete', (route) => route.fulfill({ status: 500 }), { times: 1 });
	const bar = app.getByRole('group', { name: 'Selected tasks' });
	await bar.getByRole('button', { name: 'Delete' }).click();
	const dialog = app.getByRole('dialog', { name: 'Delete 2 tasks?' });
	// Enter pressed right away would therefore cancel, not delete.
	await expect(dialog.getByRole('button', { name: 'Cancel' })).toBeFocused();
	await expect(dialog.getByRole('listitem')).toHaveCount(2);
	await dialog.getByRole('button', { name: 'Delete 2 tasks' }).click();
	await expect(toast(app, 'Failed to delete tasks. Please try again.')).toBeVisible();
	await expect(row(app, 'invoice')).toBeVisible();
	// The dialog stays open after the failure with the same two tasks, and the second attempt gets
	// through.
	await dialog.getByRole('button', { name: 'Delete 2 tasks' }).click();
	await expect(toast(app, 'Deleted 2 tasks')).toBeVisible();
	await expect(dialog).toBeHidden();
	await expect(row(app, 'invoice')).toBeHidden();
	await expect(bar).toBeHidden();
});

test('what can’t be read is named and comes later; a half-written task waits', async ({
	app,
	context
}) => {
	const alert = app.getByRole('main').getByRole('alert');
	// There is no limit on this refusal; it lasts until `unrouteAll`. The tasks must show without
	// the teams.
	await app.route('**/api/v1/teams/', (route) => route.fulfill({ status: 500 }));
	await app.goto('/tasks');
	await expect(alert).toContainText('Your teams could not be loaded');
	await expect(row(app, 'invoice')).toBeVisible();
	await expect(row(app, 'start page')).toBeVisible();
	await app.unrouteAll();
	await alert.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByRole('columnheader', { name: 'Team' })).toBeVisible();
	await expect(alert).toBeHidden();

	await context.setOffline(true);
	await app.getByRole('button', { name: 'Refresh' }).click();
	await expect(alert).toContainText('Could not load your tasks.');
	await expect(row(app, 'invoice')).toBeVisible();
	// Offline, a refresh keeps the old rows, but a new filter has no answer yet. The page may show
	// neither rows from the old filter nor the claim that there are no tasks.
	await app.getByLabel('Status', { exact: true }).selectOption('All');
	await expect(row(app, 'invoice')).toBeHidden();
	await expect(app.getByText('No tasks here yet')).toBeHidden();
	await context.setOffline(false);
	// Nothing is clicked after the connection returns; the page has to load the list by itself.
	await expect(row(app, 'invoice')).toBeVisible();
	await expect(alert).toBeHidden();

	await app.getByRole('button', { name: 'Create task' }).click();
	const dialog = app.getByRole('dialog', { name: 'New task' });
	await dialog.getByLabel('Title').fill('Call Ann');
	await app.setViewportSize({ width: 390, height: 800 });
	// The draft was typed in the wide layout and must come back, with its dialog open, in the
	// narrow one.
	await app.reload();
	await expect(dialog.getByLabel('Title')).toHaveValue('Call Ann');
	await dialog.getByRole('button', { name: 'Create task' }).click();
	await expect(toast(app, 'Created "Call Ann"')).toBeVisible();

	await expect(app.getByLabel('Due', { exact: true })).toBeHidden();
	await app.getByRole('button', { name: 'Filters' }).click();
	await app.getByLabel('Due', { exact: true }).selectOption('No deadline');
	// The number counts the filters in use, and pressing the button again folds them away.
	await app.getByRole('button', { name: 'Filters 1' }).click();
	await expect(app.getByRole('listitem').filter({ hasText: 'Call Ann' })).toBeVisible();
});
