/*
 * Works through the settings page and checks that edits, password changes, account deletion and
 * feature switches survive failures. Routes stand between page and backend to refuse a request,
 * hold it, leave it silent or lose its answer, and the tests then look at what the page claims.
 * Sections are found as named regions, so that buttons with the same label in different sections
 * are not confused. Reloads separate what was really stored from what is merely on screen.
 */
import type { Page } from '@playwright/test';
import { expect, logIn, test } from './test.ts';

const section = (page: Page, name: string) => page.getByRole('region', { name });

test.describe('a profile', () => {
	// The first name has two words. A save that cut the full name at the first space would send
	// Anna and Maria Berg, which the check on the request would catch.
	test.use({ details: { first_name: 'Anna Maria', last_name: 'Berg', timezone: 'UTC' } });

	test('keeps what was not touched, and what was typed', async ({ app }) => {
		await app.goto('/settings');
		const profile = section(app, 'My profile');
		await profile.getByRole('button', { name: 'Edit' }).click();
		await expect(profile.getByLabel('Name')).toBeFocused();
		// The time in the address keeps it different from those of earlier runs.
		await profile.getByLabel('Email').fill(`new-${Date.now()}@quillora.test`);
		// Nothing has been saved yet. After the reload the department is filled without pressing
		// Edit again, so the open form must come back, and the new email is expected among the
		// saved values later.
		await app.reload();
		await profile.getByLabel('Department').fill('Kitchen');

		// The route lasts for one request, so the save fails and the second attempt reaches the
		// backend.
		await app.route('**/api/v1/users/me', (route) => route.abort(), { times: 1 });
		await profile.getByRole('button', { name: 'Save' }).click();
		await expect(profile.getByRole('alert')).toContainText('Your changes are still here.');
		// The wait begins before the click and is awaited after it. Started later, it could miss
		// the request.
		const saved = app.waitForRequest((request) => request.method() === 'PUT');
		await profile.getByRole('button', { name: 'Try again' }).click();
		expect((await saved).postDataJSON()).toMatchObject({
			first_name: 'Anna Maria',
			last_name: 'Berg',
			timezone: 'UTC'
		});
		await expect(profile.getByRole('status')).toHaveText('Saved');
		await app.reload();
		await expect(profile.getByRole('definition')).toHaveText([
			'Anna Maria Berg',
			/^new-/,
			'Kitchen',
			/^UTC/
		]);

		// Saved while its page is left and opened again
		const answer = Promise.withResolvers<void>();
		await app.route('**/api/v1/users/me', async (route) => {
			// Only the save is held back. Reading the profile goes through at once, so the page
			// can be opened again while the save is pending.
			if (route.request().method() === 'PUT') await answer.promise;
			await route.continue();
		});
		await profile.getByRole('button', { name: 'Edit' }).click();
		await profile.getByLabel('Name').fill('Anna Holm');
		await profile.getByRole('button', { name: 'Save' }).click();
		await app.getByRole('link', { name: 'Help' }).first().click();
		await expect(app).toHaveURL(/\/help$/);
		await app.goBack();
		// The button still shows the pending save after leaving and returning, so that state has
		// to outlive the page that began it.
		await expect(profile.getByRole('button', { name: 'Saving…' })).toBeVisible();
		answer.resolve();
		await expect(profile.getByRole('definition').first()).toHaveText('Anna Holm');
	});
});

test('while the backend is silent the page stands, and claims nothing', async ({ app }) => {
	// The clock is installed before the page loads, so the page's timers run on it and can be
	// moved forward without real waiting.
	await app.clock.install();
	await app.goto('/settings');
	await expect(section(app, 'My profile').getByText('Tess Ting').first()).toBeVisible();
	// A handler that does nothing leaves the request open, which imitates a backend that neither
	// answers nor refuses.
	await app.route('**/api/v1/**', () => {});
	await app.reload();
	await expect(app.getByRole('heading', { name: 'Settings' })).toBeVisible();
	// Moving 21 seconds ahead sets off timers due within that time, and the page then has to
	// report failure instead of loading on.
	await app.clock.fastForward(21_000);
	for (const [name, text] of [
		['My profile', 'Your profile could not be loaded.'],
		['Password & security', 'Could not read whether your account is scheduled for deletion.'],
		['Experimental features', 'Could not load experimental features.']
	] as const)
		await expect(section(app, name).getByRole('alert')).toContainText(text);
	// Without loaded data there must be nothing to press that would act on unknown values.
	await expect(app.getByRole('button', { name: /^(Edit|Delete account)$/ })).toHaveCount(0);
	await expect(section(app, 'Experimental features').getByRole('switch')).toHaveCount(0);

	await app.unrouteAll();
	await app.getByRole('button', { name: 'Try again' }).first().click();
	await expect(app.getByText('Could not load data.')).toBeHidden();
	await expect(section(app, 'My profile').getByRole('button', { name: 'Edit' })).toBeVisible();
});

test('a new password signs out everywhere, a wrong old one nowhere', async ({ app, person }) => {
	await app.goto('/settings');
	await app.getByRole('button', { name: 'Change password' }).click();
	const dialog = app.getByRole('dialog', { name: 'Change password' });
	const change = async (current: string) => {
		await dialog.getByLabel('Current password', { exact: true }).fill(current);
		await dialog.getByLabel('New password', { exact: true }).fill('Evening8');
		await dialog.getByLabel('Repeat new password', { exact: true }).fill('Evening8');
		await dialog.getByRole('button', { name: 'Change password', exact: true }).click();
	};
	const sent: string[] = [];
	// Requests are recorded from before the first attempt, so a repeated one would show up in the
	// count below.
	app.on('request', (request) => sent.push(request.url()));
	await change('Wrong123');
	await expect(dialog.getByRole('alert')).toHaveText('Current password is incorrect');
	expect(sent.filter((url) => url.endsWith('/change-password'))).toHaveLength(1);
	await dialog.getByRole('button', { name: 'Close change password' }).click();
	await section(app, 'Password & security')
		.getByRole('button', { name: 'Change password' })
		.click();
	// The dialog was closed and opened again, and the old error must not come back with it.
	await expect(dialog.getByRole('alert')).toBeHidden();

	// The change is made, and its answer gets lost
	await app.route('**/change-password', async (route) => {
		// The fetch carries the request out on the backend, and the abort then hides the result
		// from the page. The password is already changed although the page sees a network failure.
		await route.fetch();
		await route.abort();
	});
	await change(person.password);
	await expect(
		app.getByRole('status').filter({ hasText: 'Password changed. Please log in' })
	).toHaveText('Password changed. Please log in with your new password.');
	// Signing in with the new password proves that the change really took place.
	await logIn(app, { ...person, password: 'Evening8' });
	await expect(app).toHaveURL('/');
});

test('an account is deleted only on request, and can be kept', async ({ app }) => {
	await app.goto('/settings');
	const security = section(app, 'Password & security');
	await security.getByRole('button', { name: 'Delete account' }).click();
	const dialog = app.getByRole('dialog');
	const confirm = dialog.getByRole('button', { name: 'Delete account' });
	await dialog.getByLabel('Why are you leaving?').fill('Too quiet');
	await dialog.getByLabel('Type DELETE to confirm').fill('delet');
	await expect(confirm).toBeDisabled();
	// Spaces around the word and small letters are accepted, while the incomplete delet above left
	// the button disabled.
	await dialog.getByLabel('Type DELETE to confirm').fill(' delete ');
	await app.route('**/request-deletion', (route) => route.fulfill({ status: 503 }), { times: 1 });
	await confirm.click();
	await expect(dialog.getByRole('alert')).toContainText('Request failed (503)');
	await dialog.getByRole('button', { name: 'Try again' }).click();
	await expect(dialog).toContainText('You can cancel any time before then from this page.');

	await app.reload();
	// The date is worked out in the browser so that locale and time zone match the page. 30 times
	// 86,400,000 ms is 2,592,000,000 ms, or 30 days.
	const due = await app.evaluate(() => new Date(Date.now() + 30 * 86_400_000).toLocaleDateString());
	await expect(security).toContainText(`will be permanently deleted on ${due}.`);
	// It is cancelled, and the answer gets lost
	await app.route('**/cancel-deletion', async (route) => {
		await route.fetch();
		await route.abort();
	});
	await security.getByRole('button', { name: 'Keep my account' }).click();
	// The delete button returns only if the page finds out that the deletion was cancelled, since
	// the answer itself never arrived.
	await expect(security.getByRole('button', { name: 'Delete account' })).toBeVisible();
});

test('experimental features are switched in quick succession', async ({ app }) => {
	await app.goto('/settings');
	const features = section(app, 'Experimental features');
	await features.getByRole('switch', { name: 'Turn on Calls' }).click();
	// The second switch is clicked without waiting for the first, so the two changes may overlap
	// and neither may undo the other.
	await features.getByRole('switch', { name: 'Turn on Weekly audio digest' }).click();
	// No disabled switch means that no change is pending. Reloading sooner could cut a request
	// off.
	await expect(features.getByRole('switch', { disabled: true })).toHaveCount(0);
	await app.reload();
	// The label names the next action, so a feature that is on reads Turn off.
	await expect(features.getByRole('switch', { name: /^Turn off/, checked: true })).toHaveCount(2);
});
