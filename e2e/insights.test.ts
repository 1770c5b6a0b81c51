/*
 * Drives the recipe, cleanup, decision and action log pages in a browser and checks what a person
 * sees when answers come late, fail or get lost. Requests are intercepted with `app.route`: a held
 * promise decides when an answer arrives, a fetch followed by an abort lets the server act while
 * the page sees a failure, and an empty handler leaves a request open. Interceptions outlast a
 * reload and stay until `unrouteAll`. Steps within a test build on each other, since what was
 * saved or decided early is looked for again later.
 */
import type { Page } from '@playwright/test';
import { addPerson, expect, headersOf, signIn, test } from './test.ts';

/**
 * Matches the whole name, case included, so a count of 1 or 0 speaks of this title and not of
 * others that contain it.
 */
const recipe = (page: Page, title: string) =>
	page.getByRole('main').getByRole('listitem', { name: title, exact: true });

test('a rule of one’s own is written, kept through failures, switched off and deleted', async ({
	app
}) => {
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');
	const save = dialog.getByRole('button', { name: 'Save' });
	await app.goto('/recipes');

	const edit = recipe(app, 'Weekly report').getByRole('button', { name: 'Edit' });
	await edit.click();
	await expect(dialog.getByLabel('Title')).toHaveValue('Weekly report');
	await app.keyboard.press('Escape');
	// A recipe that arrives late must not replace what is being written
	const late = Promise.withResolvers<void>();
	await app.route(/recipes\/\d+$/, async (route) => {
		await late.promise;
		await route.continue();
	});
	await edit.click();
	await main.getByRole('button', { name: 'New recipe' }).click();
	await expect(dialog.getByLabel('Title')).toBeFocused();
	await dialog.getByLabel('Title').fill('Invoices');
	// The wait has to be set up before the answer is let go, or the response could pass unnoticed.
	const arrived = app.waitForResponse(/recipes\/\d+$/);
	late.resolve();
	await arrived;
	// The alert tells that summary and body are still empty, so the late recipe was not poured
	// into the form.
	await save.click();
	await expect(dialog.getByRole('alert')).toHaveText('Title, summary and body are all required.');
	await dialog.getByLabel('Summary').fill('Ask before paying.');
	// One word in two spellings, and an empty entry between two commas. The saved row shows
	// `fakturamva`: lower case, without the empty entry and the repeat, the two remaining triggers
	// side by side.
	await dialog.getByLabel('Triggers').fill('Faktura, mva,, FAKTURA');
	await dialog.getByLabel('Body').fill('Never pay without a yes.');
	await app.reload();
	// Nobody opens the dialog after the reload; it has to come back by itself with the draft.
	await expect(dialog.getByLabel('Body')).toHaveValue('Never pay without a yes.');

	// The first try arrives, but its answer gets lost
	await app.unrouteAll();
	const answer = Promise.withResolvers<void>();
	await app.route('**/api/v1/recipes', async (route) => {
		// The server stores the recipe here, before the page is told that saving failed.
		await route.fetch();
		await answer.promise;
		await route.abort();
	});
	await save.click();
	// Escape closed the dialog earlier. While a save is under way it must stay, and Cancel is
	// disabled too.
	await app.keyboard.press('Escape');
	await expect(dialog.getByRole('button', { name: 'Cancel' })).toBeDisabled();
	answer.resolve();
	await expect(dialog.getByRole('alert')).toBeVisible();
	await app.unrouteAll();
	// Changed between the two tries, so the second save has to update the recipe that the first
	// one made: one row, with the new summary.
	await dialog.getByLabel('Summary').fill('Ask before paying anything.');
	await save.click();
	await expect(main.getByText('“Invoices” saved.')).toBeVisible();
	await expect(recipe(app, 'Invoices')).toHaveCount(1);
	await expect(recipe(app, 'Invoices')).toContainText('Ask before paying anything.');
	await expect(recipe(app, 'Invoices')).toContainText('fakturamva');

	// With the row in the middle of the window, a jump caused by the message or by the changed
	// button would show in `scrollY`.
	await recipe(app, 'Invoices').evaluate((row) => row.scrollIntoView({ block: 'center' }));
	const place = await app.evaluate(() => scrollY);
	await recipe(app, 'Invoices').getByRole('button', { name: 'Disable' }).click();
	await expect(main.getByText('“Invoices” is disabled. Agents no longer see it.')).toBeInViewport();
	await expect(recipe(app, 'Invoices').getByRole('button', { name: 'Enable' })).toBeFocused();
	expect(await app.evaluate(() => scrollY)).toBe(place);

	await main.getByLabel('Search recipes').fill('nobody');
	await expect(main.getByText('No recipes match “nobody”')).toBeVisible();
	await main.getByRole('button', { name: 'Clear search' }).click();
	await recipe(app, 'Invoices').getByRole('button', { name: 'Delete' }).click();
	await app.route(/recipes\/\d+$/, (route) =>
		route.fulfill({ status: 500, json: { detail: 'Locked' } })
	);
	await dialog.getByRole('button', { name: 'Delete recipe' }).click();
	await expect(dialog.getByRole('alert')).toContainText('Could not delete the recipe.');
	await app.unrouteAll();
	await dialog.getByRole('button', { name: 'Delete recipe' }).click();
	await expect(main.getByText('“Invoices” was deleted.')).toBeVisible();
	await expect(recipe(app, 'Invoices')).toHaveCount(0);
});

test('an agent’s rule is in force once it is approved', async ({ app }) => {
	const main = app.getByRole('main');
	const waiting = main.getByRole('region', { name: 'Waiting for you' });
	// Part of the name is enough here. The search stays inside the waiting region, so an approved
	// title that now stands among the recipes no longer counts.
	const proposal = (title: string) => waiting.getByRole('listitem', { name: title });
	await app.goto('/recipes');
	const order = proposal('Orders above five hundred');
	await order.getByRole('button', { name: 'Read the rule' }).click();
	await expect(order).toContainText('Show the offer and wait for a yes.');
	await order.getByRole('button', { name: 'Approve' }).click();
	await expect(main.getByText('“Orders above five hundred” is now in force.')).toBeVisible();
	await expect(order).toHaveCount(0);
	await expect(recipe(app, 'Orders above five hundred')).toContainText('v1');

	const newsletter = proposal('newsletter-every-month');
	// This edit has no recipe to apply to. The page must say so and still take the proposal off
	// the list.
	await newsletter.getByRole('button', { name: 'Approve edit' }).click();
	await expect(main.getByRole('alert')).toContainText(
		'There is no recipe “newsletter-every-month”'
	);
	await expect(newsletter).toHaveCount(0);

	// Decided, but the answer gets lost
	await app.route('**/reject', async (route) => {
		await route.fetch();
		await route.abort();
	});
	await proposal('Old price list').getByRole('button', { name: 'Reject' }).click();
	// The rejection did reach the server, so the count already leaves this proposal out although
	// the page also shows an error. The last reload finds the same three.
	await expect(waiting).toContainText('3 to review');
	await expect(main.getByRole('alert')).toBeVisible();

	// Each half of the page must manage without the other: here the proposals fail and the recipes
	// still show, further down the recipes never answer and the proposals still show.
	await app.route('**/transactions/pending', (route) => route.fulfill({ status: 500 }));
	await app.reload();
	await expect(main.getByRole('alert')).toContainText('Your recipes below are unaffected.');
	await expect(recipe(app, 'Weekly report')).toBeVisible();

	await app.unrouteAll();
	await app.route('**/api/v1/recipes?*', () => {});
	await app.reload();
	await expect(waiting).toContainText('3 to review');
});

test('what was tidied up can be read and taken back', async ({ app, person, browser }) => {
	const main = app.getByRole('main');
	const title = 'A short Friday note instead of the long status report';
	// Fails the dashboard alone, so the list of merges has to appear beside the error.
	await app.route('**/cleanup/dashboard', (route) => route.fulfill({ status: 500 }));
	await app.goto('/insights/cleanup');
	await expect(main.getByRole('alert')).toContainText('HTTP 500');
	const merge = main.getByRole('listitem').filter({ hasText: title });
	await expect(merge).toContainText('98% · high confidence');
	await app.unrouteAll();
	await main.getByRole('button', { name: 'Try again' }).click();
	await expect(main.getByRole('definition').nth(3)).toHaveText('4');

	await main.getByRole('button', { name: 'Run cleanup' }).click();
	await main.getByLabel('Domain').selectOption('tasks');
	await expect(main.getByText('Nothing matches these filters')).toBeVisible();
	await expect(main.getByText('Links 1')).toBeVisible();
	// Asked again once `Links 1` shows, because new data must not bring back entries that the
	// chosen domain leaves out.
	await expect(main.getByText('Nothing matches these filters')).toBeVisible();
	await main.getByLabel('Domain').selectOption('All domains');
	await main.getByLabel('Agent').fill('dup');
	await expect(main.getByRole('listitem')).toHaveCount(2);
	// The second click follows at once, and must not end in an error about something already
	// undone.
	await merge.getByRole('button', { name: 'Undo' }).dblclick();
	await expect(merge).toContainText(/Undone \w/);
	await expect(main.getByRole('alert')).toHaveCount(0);

	await app.getByRole('link', { name: 'Flow' }).first().click();
	await main.getByRole('button', { name: /^Captured/ }).click();
	await expect(main.getByText(title).first()).toBeVisible();

	// Somebody else signs in from another tab, while the page is open
	await app.goBack();
	await expect(main.getByRole('listitem')).toHaveCount(5);
	const next = await addPerson(app.request, { has_captured_before: false });
	// A page of the same context shares cookies and storage with `app`, so this sign-in changes
	// the person there too. The old entries must go without a reload.
	const other = await app.context().newPage();
	await signIn(other, next);
	await expect(main.getByText('No cleanup yet')).toBeVisible();

	// `browser.newPage` brings a context of its own, so this sign-in does not touch the tabs
	// above.
	const off = await browser.newPage();
	await signIn(off, person);
	await off.route('**/cleanup/dashboard', (route) => route.fulfill({ status: 404 }));
	await off.goto('/insights/cleanup');
	await expect(off.getByText('Cleanup is not enabled')).toBeVisible();
	await expect(off.getByRole('button', { name: 'Run cleanup' })).toHaveCount(0);
});

test.describe('on a phone', () => {
	test.use({ viewport: { width: 390, height: 844 } });

	test('a decision leads to the words of its meeting', async ({ app }) => {
		const main = app.getByRole('main');
		// Read at each request: flipping it lets later requests through, while those already held
		// stay unanswered. The decisions must therefore show without the timeline, and the click
		// must not depend on a held request.
		let isSilent = true;
		await app.route('**/timeline', (route) => (isSilent ? undefined : route.continue()));
		await app.goto('/insights/decisions');
		const decision = main.getByRole('button', { name: /We agreed on twelve thousand/ });
		await expect(decision).toContainText('Risk: medium');
		isSilent = false;
		await decision.click();
		await expect(decision).toHaveAttribute('aria-current', 'true');
		await expect(
			main.getByText('“That fits. We agreed on twelve thousand for the design').first()
		).toBeInViewport();
		await main.getByLabel('Status').selectOption('exploring');
		await expect(main.getByText('No exploring decisions')).toBeVisible();
		// The filter empties the list, yet the decision that was opened stays on the page.
		await expect(main.getByRole('heading', { name: /We agreed on twelve thousand/ })).toBeVisible();
	});
});

test('the action log opens at once however long it is, and follows its filter', async ({
	app,
	person
}) => {
	const main = app.getByRole('main');
	const headers = await headersOf(app.request, person);
	await app.request.post('/api/v1/cleanup/agents/run', { headers });
	await app.goto('/insights/action-log');
	await expect(main.getByRole('heading', { name: 'cleanup · run cleanup' })).toHaveCount(2);

	const entry = { domain: 'guide', action: 'start', entity_type: 'atom', entity_id: 7 };
	const many = Array.from({ length: 5000 }, (_, i) => ({ ...entry, notes: `Entry ${i}.` }));
	const slow = Promise.withResolvers<void>();
	await app.route('**/action-log?domain=guide', async (route) => {
		await slow.promise;
		await route.fulfill({ json: many });
	});
	// Guide is asked for first and answered last. Its 5000 entries must not replace the empty
	// result of automation, the filter in force by then.
	await main.getByLabel('Domain').selectOption('guide');
	await main.getByLabel('Domain').selectOption('automation');
	await expect(main.getByText('No automation entries')).toBeVisible();
	const answered = app.waitForResponse('**/action-log?domain=guide');
	slow.resolve();
	await answered;
	await expect(main.getByText('No automation entries')).toBeVisible();

	await main.getByLabel('Domain').selectOption('guide');
	// The full stop keeps the match to one entry, as `Entry 30.` is not part of `Entry 300.`.
	await expect(main.getByText('Entry 30.')).toHaveCSS('opacity', '1');
	await expect(main.getByText('Unknown').first()).toBeVisible();
	// Only a fraction of the 5000 entries may be in the page at first. Scrolling to the last of
	// them has to bring in more.
	expect(await main.getByRole('listitem').count()).toBeLessThan(500);
	await main.getByRole('listitem').last().scrollIntoViewIfNeeded();
	await expect(main.getByText('Entry 60.')).toBeAttached();
});
