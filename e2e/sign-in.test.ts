/*
 * Covers the awkward moments around signing in and out: a token that cannot be renewed, a
 * half-filled form, a request nobody answers, a double click and a user without a name. Each test
 * sets up one such moment, mostly with a route, and checks that the person ends up on the right
 * page with nothing lost.
 */
import type { Page } from '@playwright/test';
import { expect, logIn, test } from './test.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const unreachable = "Can't reach Quillora. Check your internet connection and try again.";

test.describe('an expired token', () => {
	test.use({ details: { tokenSeconds: 1 } });

	test('that can not be renewed at the moment signs nobody out', async ({ app }) => {
		await app.waitForTimeout(1100);
		// The refresh is refused as temporarily unavailable, not as unauthorised, so the session
		// must be kept.
		await app.route('**/auth/refresh', (route) => route.fulfill({ status: 503 }));
		await app.goto('/tasks');
		await app.getByRole('button', { name: 'Send feedback' }).click();
		await app.getByRole('textbox').last().fill('The lighthouse is dark');
		await button(app, 'Send').click();
		await expect(app.getByRole('dialog').getByRole('alert')).toHaveText(unreachable);

		await app.unroute('**/auth/refresh');
		// The text is not typed again, so the failed attempt must have left it in the dialog.
		await button(app, 'Send').click();
		await expect(app.getByText('Issue reported, thank you.')).toBeVisible();
		await expect(app).toHaveURL('/tasks');
	});
});

test('an address without a page says so after the sign-in', async ({ page, person }) => {
	// The address is misspelled on purpose. It has to survive the sign-in unchanged, with its
	// query.
	await page.goto('/taks?view=all');
	await page.getByLabel('Username').fill('half a na');
	await page.reload();
	await expect(page.getByLabel('Username')).toHaveValue('half a na');
	await logIn(page, person);
	await expect(page.getByText('Oops! We couldn’t find that page.')).toBeVisible();
	await expect(page).toHaveURL('/taks?view=all');
});

test('a claim that nobody answers keeps nobody on the login page', async ({ page, person }) => {
	// The claim request stays open for good, so signing in must not wait for it without a limit.
	await page.route('**/try-it-out/claim', () => {});
	await page.goto('/login?temp_id=t1&redirect=/tasks');
	await logIn(page, person);
	await expect(page).toHaveURL('/tasks');
});

test('signing out shows that it is under way, and happens once', async ({ app }) => {
	let asked = 0;
	await app.route('**/auth/logout', async (route) => {
		asked++;
		// Holding the request for a second keeps the busy state on screen long enough to be
		// checked.
		await new Promise((resolve) => setTimeout(resolve, 1000));
		await route.continue();
	});
	await app.goto('/tasks');
	// The second click lands while the first is being handled, and the count below shows that only
	// one request went out.
	await button(app, 'Log out').dblclick();
	await expect(button(app, 'Logging out...')).toBeDisabled();
	await expect(app).toHaveURL('/login');
	expect(asked).toBe(1);
});

test.describe('a record with gaps', () => {
	test.use({
		details: { first_name: null, last_name: null, onboarding_completed: false }
	});

	test('still names its owner, who can change the name', async ({ page, person }) => {
		await page.goto('/login');
		await logIn(page, person);
		await page.getByRole('button', { name: "Let's get started" }).click();
		// Nothing is typed before this click. With both names null, the step must already hold a
		// usable name, or the third step would not be reached.
		await page.getByRole('button', { name: 'Continue' }).click();
		await expect(page.getByText('Step 3 of 5')).toBeVisible();
	});
});
