import type { Page } from '@playwright/test';
import { addPerson, expect, logIn, mailedLink, test } from './test.ts';

const storedAuth = (page: Page) => page.evaluate(() => localStorage.getItem('auth'));

test('an invited person gets an account of their own on a device that somebody else uses', async ({
	app,
	person,
	request
}) => {
	const email = `new-${person.username}@quillora.test`;
	await addPerson(request, { username: email, awaits: 'completion' });
	const link = await mailedLink(request, email);
	await app.goto(link);
	await expect(app.getByLabel('Email')).toHaveValue(email);
	await expect.poll(() => storedAuth(app)).toBeNull();

	await app.getByLabel('First name').fill('Nora');
	await app.getByLabel('Last name').fill('Vik');
	await app.getByLabel('Username').fill(person.username);
	await app.reload();
	await expect(app.getByLabel('Last name')).toHaveValue('Vik');
	await app.getByLabel('Password', { exact: true }).fill('Morning7');
	const confirmation = app.getByLabel('Confirm password');
	await confirmation.fill('Morning8');
	await app.getByRole('button', { name: 'Complete setup' }).click();
	await expect(app.getByText('Passwords do not match')).toBeVisible();
	await expect(confirmation).toBeFocused();

	await confirmation.fill('Morning7');
	await expect(app.getByText('Passwords do not match')).toBeHidden();
	await app.getByRole('button', { name: 'Complete setup' }).click();
	await expect(app.getByRole('alert')).toContainText('taken');

	const username = `nora-${person.username}`;
	await app.getByLabel('Username').fill(username);
	await app.getByRole('button', { name: 'Complete setup' }).click();
	await expect(app.getByRole('status')).toHaveText('Account setup complete! Please log in.');
	await app.goBack();
	await expect(app).not.toHaveURL(/signup/);
	await app.goForward();
	await logIn(app, { username, password: 'Morning7' });
	await expect(app).toHaveURL('/onboarding');

	await app.goto('/user-profile');
	await expect(app.getByLabel('Username')).toHaveValue(username);
});

test('without an invitation the sign-up explains itself and keeps the captured thought', async ({
	page
}) => {
	await page.goto('/signup?temp_id=t1&token=&email=a@b.test');
	await expect(page).toHaveURL(/\/login\?.*temp_id=t1/);
	await expect(page.getByRole('status')).toContainText('set up from an invitation link');
});

test('a forgotten password is replaced, and the link works once', async ({
	app,
	person,
	request
}) => {
	const email = `${person.username}@quillora.test`;
	await app.goto('/forgot-password');
	await app.getByLabel('Email address').fill(email.toUpperCase());
	await app.reload();
	await app.getByRole('button').click();
	await expect(app.getByRole('button', { name: 'Email sent' })).toBeDisabled();

	const link = await mailedLink(request, email);
	const choosePassword = async () => {
		await app.goto(link);
		await app.getByLabel('New password', { exact: true }).fill('Evening8');
		await app.getByLabel('Confirm password').fill('Evening8');
		await app.getByRole('button', { name: 'Reset password' }).click();
	};
	await choosePassword();
	await expect(app).toHaveURL(/\/login\?message=/);
	await expect(app.getByRole('status')).toContainText('log in with your new password');

	await choosePassword();
	await app.getByRole('alert').getByRole('link', { name: 'Send me a new reset link' }).click();
	await app.getByRole('link', { name: 'Back to sign in' }).click();
	await logIn(app, { ...person, password: 'Evening8' });
	await expect(app).toHaveURL('/');
});

test.describe('a new address', () => {
	test.use({ details: { verified: false } });

	test('is verified by its link, once, whoever is signed in', async ({ page, person, request }) => {
		const link = await mailedLink(request, `${person.username}@quillora.test`);
		await page.goto('/forgot-password');
		await page.goto(link);
		await expect(page.getByRole('heading', { name: 'Email verified' })).toBeVisible();
		await expect(page.getByText('Redirecting to login in 3s.')).toBeVisible();
		await expect(page).toHaveURL(/\/login\?message=/);
		await page.goBack();
		await expect(page).toHaveURL('/forgot-password');
		await page.goForward();
		await logIn(page, person);
		await expect(page).toHaveURL('/');

		const signedIn = await storedAuth(page);
		await page.route('**/auth/verify-email', (route) =>
			route.fulfill({ status: 401, json: { detail: 'This link has been used.' } })
		);
		await page.goto(link);
		await expect(page.getByText('This link has been used.')).toBeVisible();
		expect(await storedAuth(page)).toBe(signedIn);
	});

	test('is verified on a first visit, which an automatic reload follows', async ({
		page,
		person,
		request
	}) => {
		await page.addInitScript(() => {
			localStorage.setItem('forceSW', 'true');
			Object.assign(window, { isReloaded: !!navigator.serviceWorker.controller });
		});
		await page.goto(await mailedLink(request, `${person.username}@quillora.test`));
		// A browser whose tab is closed in the middle of the reload may hang
		await page.waitForFunction(() => 'isReloaded' in window && window.isReloaded);
		await expect(page.getByRole('status')).toHaveText('Email verified. You can log in now.');
	});
});

test('a changed name shows at once, and after a reload', async ({ app }) => {
	await app.setViewportSize({ width: 390, height: 844 });
	await app.goto('/user-profile');
	await app.getByLabel('First Name').fill('Theodora');
	await app.reload();
	await expect(app.getByLabel('First Name')).toHaveValue('Theodora');
	await expect(app.getByLabel('Last Name')).toHaveValue('Ting');
	const readAgain = app.waitForResponse('**/api/v1/users/me');
	await app.evaluate(() => dispatchEvent(new Event('capture-completed')));
	await readAgain;
	await app.getByRole('button', { name: 'Save Changes' }).click();
	await expect(app.getByRole('status')).toHaveText('Profile updated successfully');
	const nameInMenu = async () => {
		await app.getByRole('button', { name: 'Open menu' }).click();
		await expect(app.getByText('Theodora Ting')).toBeVisible();
	};
	await nameInMenu();
	await app.reload();
	await expect(app.getByLabel('First Name')).toHaveValue('Theodora');
	await nameInMenu();
});

test('a profile that could not be read is not overwritten with nothing', async ({ app }) => {
	await app.goto('/user-profile');
	await expect(app.getByLabel('First Name')).toHaveValue('Tess');
	await app.route('**/api/v1/users/me', (route) =>
		route.request().method() === 'GET' ? route.fulfill({ status: 500 }) : route.continue()
	);
	await app.reload();
	await expect(app.getByRole('alert')).toContainText('could not be loaded');
	await app.getByLabel('First Name').fill('Tessa');
	await app.getByLabel('Email').fill('tess@quillora.test');
	await app.getByRole('button', { name: 'Save Changes' }).click();
	await expect(app.getByLabel('Last Name')).toBeFocused();
	await app.unroute('**/api/v1/users/me');
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByLabel('Last Name')).toHaveValue('Ting');
	await expect(app.getByLabel('First Name')).toHaveValue('Tessa');
});
