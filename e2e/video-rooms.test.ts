/*
 * Follows a person into a video room by a link, through the form, and by way of a plain page that
 * makes links. The tests look at the page and also at the registration request which the room
 * sends, and they take the sign-in out of localStorage to see what still works without it.
 */
import type { Request } from '@playwright/test';
import { expect, test } from './test.ts';

const isRegistration = (request: Request) => request.url().endsWith('/jitsi/recording/start');

test('a link leads into the room, without giving the account away', async ({ app }) => {
	// Set up before the page opens, since the request may be gone by the time the room is seen.
	const registration = app.waitForRequest(isRegistration);
	await app.goto('/help');
	// Stands for 'Lunch? #1'. Unescaped, '#1' would be cut off as a fragment, so the name shows
	// whether each step keeps the escaping.
	await app.goto('/jitsi/auth?room=Lunch%3F%20%231&autoJoin=true');
	await expect(app.getByRole('heading', { name: 'Lunch? #1' })).toBeVisible();
	await expect(app.getByText('You are in as Tess Ting.')).toBeVisible();
	await expect(app).toHaveURL(/\/Lunch%3F%20%231\?jwt=[\w.-]+$/);

	const token = await app.evaluate(() => JSON.parse(localStorage.getItem('auth')!).token);
	expect((await registration).postDataJSON()).toMatchObject({
		room: 'Lunch%3F%20%231',
		auth_token: token
	});
	// The room must still know the token after a reload, though localStorage no longer has it.
	await app.evaluate(() => localStorage.removeItem('auth'));
	const again = app.waitForRequest(isRegistration);
	await app.reload();
	expect((await again).postDataJSON().auth_token).toBe(token);
	expect((await (await again).response())!.status()).toBe(200);

	const summary = app.getByRole('link', { name: 'Meeting Summary' });
	await expect(summary).toHaveAttribute('href', '/meeting/Lunch%3F%20%231');
	await app.getByRole('button', { name: 'Hide QL' }).click();
	await expect(summary).toBeHidden();
	await app.getByRole('button', { name: 'Show QL' }).click();
	await expect(summary).toBeVisible();

	await app.evaluate((token) => localStorage.setItem('auth', JSON.stringify({ token })), token);
	await app.goBack();
	await expect(app.getByText('Click "Join Meeting" to proceed.')).toBeVisible();
	await expect(app.getByLabel('Room Name')).toHaveValue('Lunch? #1');
	// The spaces around the name must be gone from the address below.
	await app.getByLabel('Room Name').fill(' Stand-up ');
	await app.getByLabel('Join as moderator').check();
	await app.getByRole('button', { name: 'Join Meeting' }).click();
	await expect(app.getByText('You are in as Tess Ting, moderator.')).toBeVisible();
	await expect(app).toHaveURL(/\/Stand-up\?/);
});

test('the plain page makes a link for others', async ({ app }) => {
	await app.goto('/simple-jitsi.html?from=bookmark');
	const generate = app.getByRole('button', { name: 'Generate Jitsi URL' });
	// Fails once only, so the second click reaches the server without `unroute`. The tags in the
	// body must show as plain text.
	await app.route('**/jitsi/token', (route) => route.fulfill({ status: 500, body: '<b>no</b>' }), {
		times: 1
	});
	await generate.click();
	await expect(app.getByText('Backend error: 500 - <b>no</b>')).toBeVisible();
	await generate.click();
	const link = await app.getByText(/\/local\/room\/test123\?jwt=/).textContent();
	expect(link).not.toContain('quillora_token');
	await app.getByRole('button', { name: 'Navigate Here' }).click();
	await expect(app.getByText('You are in as Tess Ting.')).toBeVisible();

	await app.goBack();
	// The page stays open, so the button has to look for the token when it is clicked.
	await app.evaluate(() => localStorage.removeItem('auth'));
	await generate.click();
	await expect(app.getByText('No auth token found.')).toBeVisible();
});
