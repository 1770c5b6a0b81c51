/*
 * Opens one record in two windows of the same person, saves in one and then writes in the other,
 * which must be warned instead of silently replacing what was saved. Both windows are pages of one
 * browser context, so the sign-in that `app` brings serves them both. Documents and contracts have
 * a test each, while contacts, teams and tasks share one that is fed from a table of forms. The
 * order matters throughout: both windows must have loaded the old state before the first save, or
 * there is no conflict to see.
 */
import type { Page } from '@playwright/test';
import type { Task } from '../src/lib/tasks/task.ts';
import { expect, headersOf, test, type TestPerson } from './test.ts';

const CHANGED = 'This text was changed elsewhere';
/**
 * With `exact`, a string must be the whole name, so 'Edit' does not also hit 'Edit details'.
 */
const click = (page: Page, name: string | RegExp) =>
	page.getByRole('button', { name, exact: true }).click();

test('two windows write in one document by turns, and no sentence goes unseen', async ({ app }) => {
	await app.goto('/documents');
	await app.getByRole('link', { name: /A good evening/ }).click();
	await expect(app).toHaveURL(/\/documents\/\d+$/);
	const other = await app.context().newPage();
	await other.goto(app.url());
	const text = (page: Page) => page.getByLabel('Document content, Markdown');
	const alert = (page: Page) => page.getByRole('main').getByRole('alert');
	// Appends instead of replacing: `fill` would wipe out the old text that this window still
	// holds, and the conflict is about just that text.
	const write = async (page: Page, words: string) => {
		await text(page).press('Control+End');
		await text(page).pressSequentially(` ${words}`);
	};
	for (const page of [app, other]) await click(page, 'Edit');
	await text(app).fill('Tea at five.');
	await expect(app.getByText('Saved')).toBeVisible();

	// It still shows the old text, and says so at the first letters
	await write(other, 'Cake too.');
	await expect(alert(other)).toContainText(CHANGED);
	// Even a fresh start must not forget the conflict: the alert is expected again before anything
	// more is typed.
	await other.reload();
	await expect(alert(other)).toContainText(CHANGED);
	await click(other, 'Edit');
	// Settles the conflict with a text that holds both sentences. That in turn leaves the first
	// window behind, which still has 'Tea at five.' alone.
	await text(other).fill('Tea at five. Cake too.');
	await click(other, 'Save');
	await expect(other.getByText('Saved')).toBeVisible();

	await write(app, 'Bring <Name>.');
	await expect(alert(app)).toContainText(CHANGED);
	// Neither leaving nor closing puts it in the other's place
	await app.getByRole('link', { name: '← Documents' }).click();
	await app.getByRole('link', { name: /A good evening/ }).click();
	await expect(alert(app)).toContainText(CHANGED);
	// The old 'Tea at five.' plus a space and the new words. Finding `<Name>` in it shows that
	// angle brackets come out as text and not as a tag.
	await expect(app.getByText('Tea at five. Bring <Name>.')).toBeVisible();
	await app.goto('/favicon.png');
	await other.reload();
	await expect(other.getByText('Tea at five. Cake too.')).toBeVisible();
});

test('two windows write in one contract, and each version is somebody’s wish', async ({ app }) => {
	await app.goto('/contracts');
	await app.getByRole('button', { name: /^Printed menus/ }).click();
	await expect(app).toHaveURL(/\/contracts\/\d+\/editor$/);
	const text = (page: Page) => page.getByRole('textbox', { name: 'Contract text' });
	const write = async (page: Page, words: string) => {
		await text(page).press('Control+End');
		await text(page).pressSequentially(` ${words}`);
	};
	// Waits for the contract to arrive, so that the words land at its end and not in an empty box.
	await expect(text(app)).not.toHaveText('');
	const other = await app.context().newPage();
	await other.goto(app.url());
	await expect(text(other)).not.toHaveText('');
	await write(app, 'Cakes are extra.');
	await expect(app.getByRole('status').getByText(/^Auto-saved v/)).toBeVisible();
	await write(other, 'So is tea.');
	await expect(other.getByRole('alert')).toContainText(CHANGED);
	// Trying again saves this window's own text as a version; the sentence about cakes is not
	// mixed into it.
	await click(other, 'Try again');
	await expect(other.getByRole('status').getByText(/^Auto-saved v/)).toBeVisible();
	await expect(text(other)).not.toContainText('Cakes');
});

type Form = {
	/** Leads to the record and opens its form */
	open: (page: Page, person: TestPerson) => Promise<unknown>;
	/**
	 * The order counts: only the other window changes the first field, both windows change the
	 * second.
	 */
	labels: [string, string];
	save: string;
	/**
	 * The button that insists after a conflict; without it, `save` is pressed a second time.
	 */
	retry?: string;
};

const forms: Record<string, Form> = {
	contact: {
		open: async (page) => {
			await page.goto('/contacts');
			await page.getByRole('main').getByRole('button', { name: 'Maja Holm' }).click();
			await page.getByRole('article').getByRole('button', { name: 'Edit' }).click();
		},
		labels: ['Phone', 'Notes'],
		save: 'Save',
		retry: 'Try again'
	},
	team: {
		open: async (page) => {
			await page.goto('/teams');
			// The test renames the team, so on the last opening the link is called 'Theirs'.
			await page.getByRole('link', { name: /Design|Theirs/ }).click();
			await click(page, 'Settings');
			await click(page, 'Edit details');
		},
		labels: ['Team name', 'Description'],
		save: 'Save changes'
	},
	task: {
		open: async (page, person) => {
			const headers = await headersOf(page.request, person);
			const tasks: Task[] = await (await page.request.get('/api/v1/tasks/', { headers })).json();
			// The title changes during the test, so the task is found by its lowest id: of 7, 3
			// and 5, each opening leads to 3.
			await page.goto(`/tasks/${Math.min(...tasks.map(({ id }) => id))}`);
			await page.getByRole('button', { name: "Edit this task's title" }).click();
		},
		labels: ['Task title', 'Task notes'],
		save: 'Save'
	}
};

for (const [kind, { open, labels, save, retry = save }] of Object.entries(forms))
	test(`a ${kind} keeps what another window has changed, unless somebody wants it gone`, async ({
		app,
		person
	}) => {
		const other = await app.context().newPage();
		await Promise.all([open(app, person), open(other, person)]);
		const [theirs, both] = labels;
		await other.getByLabel(theirs).fill('Theirs');
		await other.getByLabel(both).fill('Theirs too');
		await click(other, save);
		// The form closes when the save is through; only then is the first window out of date.
		await expect(other.getByRole('button', { name: save, exact: true })).toBeHidden();

		await app.getByLabel(both).fill('Mine');
		await click(app, save);
		await expect(app.getByRole('alert')).toContainText(CHANGED);
		// Listens before the click, or a quick answer would be missed.
		const saved = app.waitForResponse((answer) => /PUT|PATCH/.test(answer.request().method()));
		await click(app, retry);
		await saved;
		await expect(app.getByRole('alert')).toBeHidden();
		await open(app, person);
		// This window changed only the second field. Sending its old value of the first one along
		// would undo 'Theirs'.
		await expect(app.getByLabel(theirs)).toHaveValue('Theirs');
		await expect(app.getByLabel(both)).toHaveValue('Mine');
	});
