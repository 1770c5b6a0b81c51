/*
 * Checks the frame around the pages: signing in and out, sessions shared between tabs, navigation
 * on wide and narrow screens, and addresses that lead nowhere. Some tests start from a bare page
 * and sign in through the form, while others take one that is already signed in. Extra people are
 * created through the backend when a second user is needed. Routes hold back or replace answers to
 * bring about moments that would otherwise depend on timing.
 */
import { addPerson, expect, logIn, signIn, test } from './test.ts';

const form = { name: 'Sign in' };

test('signing in leads to the page that was asked for, signing out to the plain login page', async ({
	page,
	person
}) => {
	await page.goto('/teams?view=mine');
	// The address asked for is encoded, so its own question mark and equals sign stay inside the
	// redirect parameter.
	await expect(page).toHaveURL('/login?redirect=%2Fteams%3Fview%3Dmine');

	await page.getByLabel('Username').fill(person.username);
	await page.getByLabel('Password', { exact: true }).fill('wrong');
	await page.getByRole('button', form).click();
	await expect(page.getByRole('alert')).toContainText('Incorrect username or password.');
	await expect(page.getByLabel('Username')).toHaveValue(person.username);
	// After a refusal the name is kept and the focus is on the password, so only that has to be
	// typed again.
	await expect(page.getByLabel('Password', { exact: true })).toBeFocused();

	await page.getByLabel('Password', { exact: true }).fill(person.password);
	await page.getByRole('button', form).click();
	await expect(page).toHaveURL('/teams?view=mine');
	await expect(page.getByRole('heading', { name: 'Teams' })).toBeVisible();

	await page.getByRole('button', { name: 'Log out' }).click();
	await expect(page.getByRole('button', form)).toBeVisible();
	await expect(page).toHaveURL('/login');
	// Signing out has to remove the stored entry, or the next load could start from the old
	// session.
	expect(await page.evaluate(() => localStorage.getItem('auth'))).toBeNull();
});

test('the next person on the device sees nothing of the last one', async ({
	app,
	page,
	request
}) => {
	await app.goto('/tasks');
	await page.getByRole('button', { name: 'Log out' }).click();
	// Both names are empty, so the name Eva expected below can only come from the username. From
	// eva.holm and the time, the first part is taken and capitalised. The time also keeps the
	// username unique.
	const next = await addPerson(request, {
		first_name: '',
		last_name: '',
		username: `eva.holm.${Date.now()}`
	});
	await logIn(page, next);
	await expect(page).toHaveURL('/');
	// The stored user is read as well as the page, since data left from the last person could sit
	// there unseen.
	const stored = await page.evaluate(() => JSON.parse(localStorage.getItem('auth')!).user);
	expect(stored).toMatchObject({ id: next.id, first_name: 'Eva' });
});

test('a sign-in from another tab reaches this one, also on its way to a page', async ({
	app,
	context,
	request
}) => {
	await app.goto('/tasks');
	await expect(app.getByRole('heading', { name: 'Tasks' })).toBeVisible();
	const next = await addPerson(request, { first_name: 'Nils' });
	const other = await context.newPage();
	const arrival = Promise.withResolvers<void>();
	// The code files of the app are held until the promise resolves. The click on Teams therefore
	// stays on its way while the other tab signs somebody in.
	await app.route('**/_app/immutable/**', async (route) => {
		await arrival.promise;
		await route.continue();
	});
	await app.getByRole('link', { name: 'Teams' }).click();
	await signIn(other, next);
	await other.goto('/tasks');
	// Released only now, the navigation finishes under a session that changed after it began. The
	// page must arrive and show the new name.
	arrival.resolve();
	await expect(app.getByRole('heading', { name: 'Teams' })).toBeVisible();
	await expect(app.getByRole('link', { name: /Nils/ })).toBeVisible();
	await app.getByRole('button', { name: 'Log out' }).click();
	// Signing out in one tab has to take the other to the login page without any action there.
	await expect(other).toHaveURL(/\/login/);
});

test.describe('an expired token', () => {
	test.use({ details: { tokenSeconds: 1, is_superuser: true } });

	test('is renewed at the next visit, and an admin keeps the admin pages', async ({ app }) => {
		// The token lasts one second, so after 1100 ms it has expired before the page is opened.
		await app.waitForTimeout(1100);
		await app.goto('/tasks');
		await expect(app.getByRole('heading', { name: 'Tasks' })).toBeVisible();
		// This link shows that admin rights are still known after the renewal, and not just that
		// the user is signed in.
		await expect(app.getByRole('link', { name: 'Live ops' })).toBeVisible();
	});
});

test('a backend in trouble at start signs nobody out', async ({ app }) => {
	await app.route('**/api/v1/**', (route) => route.fulfill({ status: 500, body: 'broken' }));
	await app.goto('/tasks');
	await expect(app.getByRole('heading', { name: 'Tasks' })).toBeVisible();
	// A redirect to the login page might come a little late. Without this pause the address check
	// could pass before it happened.
	await app.waitForTimeout(200);
	await expect(app).toHaveURL('/tasks');
});

test('an outside client is let in only after a yes', async ({ app }) => {
	let asked = 0;
	await app.route('**/mcp/oauth/callback?mcp_auth=abc', (route) => {
		asked++;
		// The reply tries to send the browser to a script that would change the title. The page
		// must show an error instead, and the title check below confirms that the script did not
		// run.
		return route.fulfill({ json: { redirect_uri: 'javascript:document.title="owned"' } });
	});
	await app.goto('/login?mcp_auth=abc');
	await expect(app.getByRole('button', { name: 'Connect' })).toBeVisible();
	// Opening the page must not contact the callback by itself, so the count is still zero before
	// the button is pressed.
	expect(asked).toBe(0);
	await app.getByRole('button', { name: 'Connect' }).click();
	await expect(app.getByRole('alert')).toContainText('Could not connect to Claude Code');
	await expect(app).not.toHaveTitle('owned');

	// With every API request refused as unauthorised, the stored session no longer counts, so the
	// page has to offer the sign-in form first.
	await app.route('**/api/v1/**', (route) => route.fulfill({ status: 401, json: {} }));
	await app.goto('/login?mcp_auth=abc');
	await expect(app.getByRole('button', form)).toBeVisible();
});

test('the wide shell: library, new menu and its links', async ({ app }) => {
	await app.goto('/projects');
	await expect(app.getByRole('button', { name: 'Log out' })).toBeInViewport();
	const library = app.getByRole('button', { name: 'Library' });
	await expect(app.getByRole('link', { name: 'Projects' })).toBeVisible();
	await library.click();
	await app.reload();
	// The library was collapsed before the reload, so its state has to be stored outside the page.
	await expect(library).toHaveAttribute('aria-expanded', 'false');
	await expect(app.getByRole('heading', { name: 'Admin' })).toHaveCount(0);

	const bell = app.getByRole('button', { name: 'Notifications' });
	const panel = app.getByRole('region', { name: 'Notifications' });
	// Both ways of closing the panel run in the same loop. Each round must end with it hidden,
	// because the next click on the bell is meant to open it.
	for (const turnAway of [
		() => app.keyboard.press('Escape'),
		() => app.getByRole('heading', { name: 'Projects' }).click()
	]) {
		await bell.click();
		await expect(panel).toBeVisible();
		await turnAway();
		await expect(panel).toBeHidden();
	}

	await app.getByRole('button', { name: 'New', exact: true }).click();
	await app.getByRole('menuitem', { name: 'New Contract' }).click();
	await expect(app).toHaveURL('/contracts?prompt=1');
});

test.describe('on a phone', () => {
	test.use({ viewport: { width: 390, height: 844 } });

	test('tab bar and slide-in menu lead through the app', async ({ app }) => {
		await app.goto('/now');
		const tabs = app.locator('[data-mobile-nav]').getByRole('link');
		await expect(tabs).toHaveText(['Now', 'Board', 'Flow', 'Search', 'Contacts']);
		await app.getByRole('button', { name: 'Send feedback or report an issue' }).click();
		await app.getByRole('button', { name: 'Cancel' }).click();
		await app.getByRole('button', { name: 'Open menu' }).click();
		// The page behind the open menu must not scroll. Choosing a link has to lift this again,
		// or the next page would be stuck.
		await expect(app.locator('body')).toHaveCSS('overflow', 'hidden');
		await app.getByRole('link', { name: 'Tasks' }).click();
		await expect(app).toHaveURL('/tasks');
		await expect(app.locator('body')).not.toHaveCSS('overflow', 'hidden');

		const create = app.getByRole('button', { name: 'Create new' });
		await create.click();
		// The create menu is still open when going back, and it must not stay open over the
		// previous page.
		await app.goBack();
		await expect(app).toHaveURL('/now');
		await expect(create).toHaveAttribute('aria-expanded', 'false');
		// A low, wide screen leaves little height for the menu, and its entry must still be within
		// reach of a click.
		await app.setViewportSize({ width: 568, height: 320 });
		await create.click();
		await app.getByRole('button', { name: 'New Task' }).click();
		await expect(app.getByRole('dialog', { name: 'New task' })).toBeVisible();
	});
});

test('a title keeps its room beside many buttons', async ({ app }) => {
	await app.goto('/projects');
	await app.getByRole('link', { name: 'Holm Coffee website' }).click();
	const title = app.getByRole('heading', { name: 'Holm Coffee website' });
	await expect(app.getByRole('button', { name: 'New task' })).toBeVisible();
	for (const width of [360, 700, 1030, 1280]) {
		await app.setViewportSize({ width, height: 800 });
		// The title must stay wider than 250 pixels at each width, and the message tells which one
		// failed.
		expect((await title.boundingBox())!.width, `at ${width} px`).toBeGreaterThan(250);
	}
});

test('an address without a page says so, without asking for a sign-in', async ({ page }) => {
	await page.goto('/about');
	await expect(page).toHaveTitle('404 | Quillora');
	await expect(page.getByText('Oops! We couldn’t find that page.')).toBeVisible();
	// The pause leaves time for a late redirect to the login page to show itself.
	await page.waitForTimeout(200);
	await expect(page).toHaveURL('/about');
});
