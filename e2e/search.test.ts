/*
 * Drives the search pages through the browser and checks what a person sees after going back,
 * after a failure and after a late answer. The two helpers find the search box and press a button
 * by its exact name, and the tests share no other state. The second test swaps the reply to search
 * requests as it goes, so its steps depend on the order they stand in.
 */
import type { Page, Route } from '@playwright/test';
import { expect, test } from './test.ts';

const box = (app: Page) => app.getByRole('textbox', { name: 'Search your mind' });
const press = (app: Page, name: string) => app.getByRole('button', { name, exact: true }).click();

test('what was looked for is there again on the way back from a result', async ({ app }) => {
	await app.goto('/search');
	await expect(box(app)).toBeFocused();
	await expect(app.getByText('Everything you have said, kept')).toBeVisible();
	await app.keyboard.type('offer');
	await expect(app).toHaveURL('/search?q=offer');
	await press(app, 'Tasks');
	const result = app.getByRole('link', { name: /Get a second offer/ });
	// The mark inside the link is the highlighted part of the title, so it holds the searched word
	// and not the whole title.
	await expect(result.locator('mark')).toHaveText('offer');
	await result.click();
	await expect(app).toHaveURL(/\/tasks\/\d+$/);

	await app.goBack();
	await expect(box(app)).toHaveValue('offer');
	await expect(result).toBeVisible();
	await app.getByRole('link', { name: 'Search', exact: true }).first().click();
	await expect(box(app)).toHaveValue('');
	await expect(app.getByText('Everything you have said, kept')).toBeVisible();

	await box(app).fill('trip');
	await press(app, 'Tasks');
	await expect(app.getByText('Nothing matched “trip”')).toBeVisible();
	await press(app, 'Try semantic search');
	await app.getByLabel('Include atoms').check();
	await expect(app.getByRole('link', { name: /Book the train to Aarhus/ })).toHaveAttribute(
		'href',
		'/flow'
	);
});

test('a search that fails or comes late takes nothing away, and says what can be done', async ({
	app
}) => {
	let answer: (route: Route) => unknown = (route) => route.continue();
	// The handler looks up the variable when a request comes in. Assigning a new function to it
	// changes the next reply without registering another route.
	await app.route(/\/api\/v1\/search\/(\?|semantic)/, (route) => answer(route));
	await app.goto('/search?q=offer');
	const count = app.getByText(/\d results/);
	await expect(count).toBeVisible();

	answer = (route) => route.fulfill({ status: 500, json: {} });
	await press(app, 'Meetings');
	const alert = app.getByRole('alert');
	await expect(alert).toContainText('Could not run the search. The server did not respond');
	await expect(count).toBeVisible();

	const held: Route[] = [];
	// Pushing the route without answering it leaves the request open until the test fulfils it.
	answer = (route) => held.push(route);
	await alert.getByRole('button', { name: 'Try again' }).click();
	await expect.poll(() => held.length).toBe(1);
	// The box is emptied while the request is still open, so its answer arrives for a term that is
	// gone and must not be shown.
	await box(app).fill('');
	await held[0]!.fulfill({ json: { results: [{ id: 'x', title: 'Too late' }], total_results: 1 } });
	await expect(app.getByText('Everything you have said, kept')).toBeVisible();
	await expect(app.getByText('Too late')).toHaveCount(0);

	answer = (route) => route.fulfill({ status: 404, json: {} });
	await box(app).fill('offer');
	await press(app, 'Semantic');
	const off = app.getByText('Semantic search is not switched on for this instance.');
	await expect(off).toBeVisible();
	await expect(app.getByRole('button', { name: 'Try again' })).toHaveCount(0);
	answer = (route) => route.continue();
	await press(app, 'Keyword');
	await expect(off).toHaveCount(0);
});

test('the results page shows the term as it is, above samples', async ({ app }) => {
	// The keyword decodes to <b>offer. Seeing the tag as text shows that it was not taken for
	// markup.
	await app.goto('/search-results?keyword=%3Cb%3Eoffer');
	await expect(app.getByText('Matches for “<b>offer”')).toBeVisible();
	await press(app, 'Teams');
	await expect(app.getByRole('button', { name: 'Teams' })).toHaveAttribute('aria-pressed', 'false');
	await app.getByRole('button', { name: 'Add notes' }).first().click();
	await expect(app.getByRole('dialog', { name: 'Task notes' })).toBeVisible();
});
