/*
 * Accompanies people on their first steps: visitors who try a thought before they have an account,
 * a guest at the door, somebody new in the onboarding, and a person writing to help. Many steps
 * follow one pattern: a route is made to fail, the page must say so and keep what was entered, and
 * after `unroute` the same step goes through. Tests that walk through the login themselves take
 * `page` and use `person` for the credentials; those with `app` start signed in. The `details` set
 * for a group decide what kind of person its tests get.
 */
import type { Page } from '@playwright/test';
import { addPerson, expect, logIn, signIn, test } from './test.ts';

/**
 * Matches any part of a name, whatever its case. If two buttons fit, the click fails, so the name
 * must be telling enough for the page at hand.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name });

async function speak(page: Page) {
	await page.goto('/try-it-out');
	await button(page, 'Voice Capture').click();
	await button(page, 'Start Recording').click();
	// Gives the recording some length before the caller stops it or leaves.
	await page.getByRole('timer').getByText('1').waitFor();
}

async function newestAtom(page: Page) {
	// Fetched from inside the page, so the request carries its cookies and asks as whoever is
	// signed in there.
	const answer = await page.evaluate(async () => (await fetch('/api/v1/atoms?limit=1')).json());
	return answer[0] as { title: string; has_audio?: boolean };
}

test('a visitor types a thought, survives a failure and finds the thought after joining', async ({
	page,
	person
}) => {
	await page.goto('/try-it-out');
	await button(page, 'Text Capture').click();
	await page.keyboard.type('Call the lighthouse keeper tomorrow');
	// Nothing is typed again after this, so the text itself must survive the reload for the later
	// steps to find it.
	await page.reload();
	await page.route('**/api/v1/try-it-out', (route) => route.fulfill({ status: 503 }));
	await button(page, 'Process Capture').click();
	await expect(page.getByRole('alert')).toContainText('currently unavailable');
	await page.unroute('**/api/v1/try-it-out');
	await button(page, 'Process Capture').click();
	await expect(page.getByRole('heading', { name: 'Call the lighthouse keeper' })).toBeVisible();
	await expect(page.getByText('Schedule for tomorrow')).toBeVisible();
	// A detour to the login page and back. The result must still be there, since the link pressed
	// next belongs to it.
	await page.getByRole('link', { name: 'Log in', exact: true }).click();
	await page.getByLabel('Username').waitFor();
	await page.goBack();

	await page.getByRole('link', { name: 'Create Free Account' }).click();
	// The `temp_id` in the address takes the thought along to the login, where it becomes the
	// person's own.
	await expect(page).toHaveURL(/\/login\?.*temp_id=/);
	await logIn(page, person);
	await expect(page).toHaveURL('/capture');
	expect((await newestAtom(page)).title).toContain('lighthouse keeper');
});

test('a visitor speaks once, even when the connection fails, and keeps the recording', async ({
	page,
	person
}) => {
	await speak(page);
	// Here no answer comes at all, unlike the 503 above, and the page has other words for that.
	await page.route('**/api/v1/try-it-out', (route) => route.abort());
	await button(page, 'Stop & Process').click();
	await expect(page.getByRole('alert')).toContainText("Can't reach Quillora");
	await page.unroute('**/api/v1/try-it-out');
	// Sends the recording that is already there; the visitor does not speak again.
	await button(page, 'Try again').click();
	await expect(page.getByRole('heading', { name: "Here's what we found" })).toBeFocused();

	await page.getByRole('link', { name: 'Log in', exact: true }).click();
	await logIn(page, person);
	await expect(page).toHaveURL('/capture');
	expect(await newestAtom(page)).toMatchObject({ has_audio: true });
});

test('a visitor may log in while speaking, and finds the thought afterwards', async ({
	page,
	person
}) => {
	await speak(page);
	// Leaving is what sends the recording, so the listener must stand before the click. Login
	// waits for the answer, as there is nothing to claim until the server has the thought. 'Log
	// In' is the link beside the recorder, not the 'Log in' of the results.
	const answer = page.waitForResponse('**/api/v1/try-it-out');
	await page.getByRole('link', { name: 'Log In', exact: true }).click();
	await answer;
	await logIn(page, person);
	await expect(page).toHaveURL('/capture');
});

test('a guest finds their name at the door after a reload', async ({ page }) => {
	await page.goto('/guest/join?invite=i');
	await page.getByLabel('Your name').fill('Nora Vik');
	// Nothing has been submitted yet, so typing alone must have stored the name.
	await page.reload();
	await expect(page.getByLabel('Your name')).toHaveValue('Nora Vik');
});

test.describe('somebody new', () => {
	// `person` is made from these details, so login leads these people into the onboarding.
	test.use({ details: { onboarding_completed: false } });

	test('gets from the first thought to a first task, whatever fails on the way', async ({
		page,
		person
	}) => {
		await page.goto('/login');
		await logIn(page, person);
		await expect(page.getByRole('heading', { name: 'Welcome to Quillora, Tess!' })).toBeVisible();
		await button(page, "Let's get started").click();

		const name = page.getByLabel('First Name');
		await expect(name).toBeFocused();
		// Two spaces count as no name, while ' Nora ' is accepted and greeted below as 'Nora'.
		await name.fill('  ');
		await expect(button(page, 'Continue')).toBeDisabled();
		await name.fill(' Nora ');
		// Step and name must both outlast the reload. The locator looks the field up anew at each
		// use, so it still serves afterwards.
		await page.reload();
		await page.route('**/api/v1/users/me', (route) => route.fulfill({ status: 500 }));
		await name.press('Enter');
		await expect(page.getByRole('alert')).toHaveText('Failed to update profile');
		await page.unroute('**/api/v1/users/me');
		await name.press('Enter');

		await expect(page.getByRole('heading', { name: 'first capture, Nora!' })).toBeVisible();
		await button(page, 'Text').click();
		await page.keyboard.type('Call the lighthouse keeper tomorrow');
		await button(page, 'Process Capture').click();
		const thought = page.getByRole('heading', { name: 'Call the lighthouse keeper tomorrow' });
		await expect(thought).toBeVisible();
		await page.reload();
		await expect(thought).toBeVisible();

		await page.route('**/commit', (route) => route.fulfill({ status: 500 }));
		await button(page, 'Schedule for tomorrow').click();
		await expect(page.getByRole('alert')).toHaveText('Failed to commit atom');
		await page.unroute('**/commit');
		await button(page, 'Schedule for tomorrow').click();
		await expect(page.getByText('Your first task has been created.')).toBeVisible();
		// The step reached is kept too: the next button belongs to what follows the first task.
		await page.reload();

		await button(page, 'Skip for now').click();
		// This failure stays in place to the end. Finishing must lead on to the flow even so, and
		// clear the stored progress.
		await page.route('**/complete-onboarding', (route) => route.fulfill({ status: 500 }));
		await button(page, 'Finish setup').click();
		await expect(page).toHaveURL('/flow');
		await expect(page.getByText('Call the lighthouse keeper tomorrow').first()).toBeVisible();
		expect(await page.evaluate(() => localStorage.getItem('onboarding_progress'))).toBeNull();
	});

	test('starts at the beginning where somebody else has stopped', async ({ app, request }) => {
		await app.goto('/onboarding');
		await button(app, "Let's get started").click();
		await app.reload();
		await expect(app.getByText('Step 2 of 5')).toBeVisible();
		// Replaces the sign-in but leaves the rest of localStorage, so the first person's progress
		// is still there. The new person must not be put at step 2 because of it.
		await signIn(app, await addPerson(request));
		await app.goto('/onboarding');
		await expect(app.getByText('Step 1 of 5')).toBeVisible();
	});
});

test.describe('help', () => {
	// Lets the test read the delivered message back from the admin list.
	test.use({ details: { is_superuser: true } });

	test('delivers a message, and keeps it when that fails', async ({ app, person }) => {
		await app.goto('/help');
		await button(app, 'Send message').click();
		await expect(app.getByText('You must agree to the privacy policy.')).toBeVisible();
		await expect(app.getByLabel('Name')).toBeFocused();

		// The username makes the text unique, so the search in the admin list below cannot pick up
		// the message of another test.
		const text = `The lighthouse of ${person.username} is dark`;
		await app.getByRole('textbox', { name: 'Message' }).fill(text);
		await app.getByLabel('Name').fill('Nora Vik');
		await app.getByLabel('E-mail').fill('nora@quillora.test');
		const consent = app.getByRole('checkbox', { name: 'Consent to data processing' });
		await consent.click();

		// The session has ended meanwhile
		await app.route('**/api/v1/**', (route) => route.fulfill({ status: 401 }));
		// A 401 sends the browser to the login page with a full load. The route may only be lifted
		// after that, or a request could get a real answer and the session would not seem to have
		// ended.
		const loginPage = app.waitForEvent('load');
		await button(app, 'Send message').click();
		await loginPage;
		await app.unroute('**/api/v1/**');
		await app.getByLabel('Username').fill(person.username);
		await app.getByLabel('Password', { exact: true }).fill(person.password);
		await button(app, 'Sign in').click();
		// The draft has outlived both the page load and the login, the ticked consent included.
		await expect(app.getByRole('textbox', { name: 'Message' })).toHaveValue(text);
		await expect(app.getByLabel('Name')).toHaveValue('Nora Vik');
		await expect(consent).toBeChecked();

		await app.route('**/api/v1/feedback', (route) => route.fulfill({ status: 502 }));
		await button(app, 'Send message').click();
		await expect(app.getByRole('alert')).toHaveText('Could not send your feedback.');
		await expect(app.getByRole('textbox', { name: 'Message' })).toHaveValue(text);

		await app.unroute('**/api/v1/feedback');
		await button(app, 'Send message').click();
		await expect(app.getByRole('heading', { name: 'Message Sent!' })).toBeVisible();
		const { feedback } = await app.evaluate(async () =>
			(await fetch('/api/v1/feedback/admin')).json()
		);
		const report = feedback.find(({ message }: { message: string }) => message.includes(text));
		// The sender is written in front of the text within the message itself, which is why the
		// search above uses `includes`.
		expect(report.message).toMatch(/^Nora Vik <nora@quillora\.test>/);
		// Only a delivered message clears the draft; after the failures above it had to stay.
		await app.reload();
		await expect(app.getByRole('textbox', { name: 'Message' })).toHaveValue('');
	});
});
