/*
 * These tests follow a team from its creation to its end: inviting by mail or shared link,
 * joining, editing, removing members, leaving and deleting. People who are signed in at the same
 * time each get a browser context of their own, while `request` talks to the backend without a
 * page. Refusals, lost answers and silence are staged with `route` and lifted partway through, so
 * the same page is seen failing and then recovering. Later steps depend on that order, since a
 * handler left in place would also refuse the retry.
 */
import type { Page } from '@playwright/test';
import { addPerson, expect, logIn, mailedLink, signIn, test } from './test.ts';

/**
 * Three bytes of text under a picture's name and type; the tests check how the upload is reported,
 * not how the logo looks.
 */
const logo = { name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from('png') };

/** Answers the texts of the alerts that have come up, each taken at once. */
function alerts(page: Page): string[] {
	// The array is returned empty and fills up as alerts appear, so a test can keep reading the
	// same one.
	const texts: string[] = [];
	page.on('dialog', (dialog) => {
		texts.push(dialog.message());
		// With a listener in place Playwright no longer closes dialogs itself, and an open alert
		// would block the page.
		void dialog.accept();
	});
	return texts;
}

/**
 * Looks only inside the dialog, because the page behind may have a button of the same name, such
 * as "Delete team".
 */
const action = (page: Page, name: string) =>
	page.getByRole('dialog').getByRole('button', { name, exact: true });

test('a team is made, and somebody without an account joins it by mail', async ({
	app,
	person,
	browser,
	request
}) => {
	// Has to listen before the first alert can come up.
	const said = alerts(app);
	const email = `mira-${person.username}@quillora.test`;
	const username = `mira-${person.username}`;
	await app.route('**/logo', (route) => route.fulfill({ status: 500 }));
	await app.goto('/teams');
	await app.getByRole('button', { name: 'Create team' }).click();
	// Typing without choosing a field relies on the dialog putting the focus on the team's name.
	await app.keyboard.type('Coffee round');
	await app.getByLabel('Team logo').setInputFiles(logo);
	await app.keyboard.press('Enter');

	await expect(app.getByRole('dialog')).toContainText('Your new team is ready');
	// The whole array is compared, so the failed logo must be the only thing reported. The team
	// itself exists all the same.
	expect(said).toEqual([
		"Coffee round was created, but the logo could not be uploaded: Failed to upload logo: 500\nYou can add it from the team's settings."
	]);
	await action(app, 'Add team members').click();
	await app.keyboard.type(email);
	await app.keyboard.press('Enter');
	await expect(action(app, 'Invite sent')).toBeVisible();
	expect(said[1]).toContain('Invitation email sent successfully.');
	await app.keyboard.press('Escape');
	const card = app.getByRole('link', { name: /Coffee round/ });
	// An invitation that has not been accepted does not count as a member; the number becomes 2
	// only after the guest has joined.
	await expect(card).toContainText('1 member');

	const guest = await (await browser.newContext()).newPage();
	await guest.goto(await mailedLink(request, email));
	await expect(guest.getByLabel('Email')).toHaveValue(email);
	await guest.getByLabel('Username').fill(username);
	await guest.getByLabel('Password *', { exact: true }).fill('longenough');
	// Differs from the password by one space, which is enough for the form to refuse it.
	await guest.getByLabel('Confirm password').fill('long enough');
	await guest.keyboard.press('Enter');
	await expect(guest.getByRole('alert')).toHaveText('Passwords do not match');
	await guest.getByLabel('Confirm password').fill('longenough');
	await guest.keyboard.press('Enter');
	await expect(guest.getByRole('heading', { name: "You're in" })).toBeVisible();
	// The address to go to after login is carried along; `%2Fteams` is `/teams` in encoded form.
	await expect(guest).toHaveURL('/login?redirect=%2Fteams');
	await logIn(guest, { username, password: 'longenough' });
	await expect(guest.getByRole('link', { name: /Coffee round/ })).toContainText('2 members');

	await card.click();
	await expect(app.getByRole('listitem').filter({ hasText: email })).toBeVisible();
	await guest.context().close();
});

test('a link for everybody lets whoever is signed in join as themselves', async ({
	app,
	browser,
	request
}) => {
	// `request` knows nothing of the page's login, so the token is taken from the page and sent by
	// hand.
	const auth = await app.evaluate(() => JSON.parse(localStorage.getItem('auth')!));
	const headers = { Authorization: `Bearer ${auth.token}` };
	const [team] = await (await request.get('/api/v1/teams/', { headers })).json();
	const address = `/api/v1/teams/${team.id}/invitation-link`;
	const { invitation_link } = await (await request.get(address, { headers })).json();

	const other = await addPerson(request);
	const page = await (await browser.newContext()).newPage();
	await page.goto(invitation_link);
	await expect(page.getByLabel('Username')).toBeVisible();
	// A link for everybody is not tied to an address, so no email field is shown, unlike with the
	// mailed invitation.
	await expect(page.getByLabel('Email')).toBeHidden();
	await signIn(page, other);
	await page.goto(invitation_link);
	await expect(page.getByText(`Welcome back, ${other.username}.`)).toBeVisible();
	await page.route('**/accept-invitation', async (route) => {
		// The backend accepts the invitation, but the page never hears of it. The second click
		// therefore comes from somebody who is already a member and must still succeed.
		await route.fetch();
		await route.abort();
	});
	await page.getByRole('button', { name: 'Accept invitation' }).click();
	await expect(page.getByRole('alert')).toContainText("Can't reach Quillora");
	await page.unrouteAll();
	await page.getByRole('button', { name: 'Accept invitation' }).click();
	await page.getByRole('link', { name: 'Go to Teams now' }).click();
	await expect(page.getByRole('link', { name: team.name })).toHaveCount(2);
	// Whoever has moved on is not pulled back
	await page.getByRole('link', { name: 'Contacts' }).click();
	// `toHaveURL` would pass at once, so the test has to sit out the time in which the page could
	// still redirect to Teams.
	await page.waitForTimeout(2200);
	await expect(page).toHaveURL('/contacts');
	await page.context().close();

	await app.goto(`/team/${team.id}`);
	await app.getByLabel('Search members').fill(other.username.toUpperCase());
	await app.getByRole('button', { name: `Remove ${other.username}` }).click();
	await app.route('**/members/*', (route) => route.abort(), { times: 1 });
	await action(app, 'Remove').click();
	await expect(app.getByRole('dialog').getByRole('alert')).toContainText("Can't reach Quillora");
	// The failed removal can still be repeated after the dialog is closed, from an alert on the
	// page.
	await action(app, 'Cancel').click();
	await app.getByRole('alert').getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByText(`${other.username} removed from the team`)).toBeVisible();
	// The search for the removed name still applies, so nobody is left to show.
	await expect(app.getByText('No members match')).toBeVisible();
});

test('typed team details outlive a new logo and dialogs, and end with the team', async ({
	app
}) => {
	await app.goto('/teams');
	await app.getByRole('link', { name: /Design/ }).click();
	await app.getByRole('button', { name: 'Settings' }).click();
	await app.getByRole('button', { name: 'Edit details' }).click();
	const name = app.getByLabel('Team name');
	await name.fill('Design & Print');
	// The logo is stored at once, without "Save changes", and must not reset the name that is
	// still being typed.
	await app.getByLabel('Team logo').setInputFiles(logo);
	await expect(app.getByText('Logo updated')).toBeVisible();
	await expect(app.getByLabel('Or paste an image URL')).toHaveValue(/^\/media\//);
	await app.getByRole('button', { name: 'Delete team' }).click();
	// With a dialog open, Escape closes only the dialog, and editing goes on with the typed name.
	// Further down, without a dialog, the same key ends editing and brings back the stored name.
	await app.keyboard.press('Escape');
	await expect(app.getByRole('dialog')).toBeHidden();
	await expect(name).toHaveValue('Design & Print');
	await expect(name).toBeEnabled();

	await app.getByRole('button', { name: 'Save changes' }).click();
	await expect(app.getByRole('heading', { level: 1 })).toHaveText('Design & Print');
	await app.getByRole('button', { name: 'Edit details' }).click();
	await name.fill('Something else');
	await app.keyboard.press('Escape');
	await expect(name).toHaveValue('Design & Print');
	await expect(name).toBeDisabled();

	await app.getByRole('button', { name: 'Delete team' }).click();
	await action(app, 'Delete team').click();
	await expect(app.getByText('Team deleted. Returning to Teams…')).toBeVisible();
	await expect(app).toHaveURL('/teams');
	await expect(app.getByRole('link', { name: /Client work/ })).toBeVisible();
	await expect(app.getByRole('link', { name: /Design & Print/ })).toBeHidden();
});

test('the pages show while the backend is silent; a team that is missing leads on', async ({
	app
}) => {
	const heading = (name: string) => app.getByRole('heading', { level: 1, name, exact: true });
	// A handler that does nothing leaves the request open, neither answered nor failed. The
	// headings have to appear without waiting for it.
	await app.route('**/api/v1/{users/me,organizations/people/}', () => {});
	// Matches calls such as `teams/7` but none of the page addresses below, since `/team/1` lacks
	// the "s"; otherwise the pages themselves would not load.
	await app.route(/teams\/(invitations|\d+)/, () => {});
	for (const [address, title] of [
		['/teams', 'Teams'],
		['/team/1', 'Team'],
		['/teams/accept-invitation?token=slow', 'Team invitation']
	] as const) {
		await app.goto(address);
		await expect(heading(title)).toBeVisible();
	}
	await app.unrouteAll();
	// The last address is still open, and its token, now really looked up, belongs to no
	// invitation.
	await app.reload();
	await expect(heading('404')).toBeVisible();
	await app.goto('/teams');
	await app.getByRole('link', { name: /Design/ }).click();
	await expect(heading('Design')).toBeVisible();

	const missing = '**/api/v1/teams/*';
	await app.route(missing, (route) => route.fulfill({ status: 404 }));
	await app.reload();
	await expect(heading('404')).toBeVisible();
	await expect(app).toHaveTitle('404 | Quillora');
	await app.unroute(missing);
	// A reload adds no step to the history, so going back leads from the team to the list.
	await app.goBack();
	await app.getByRole('link', { name: /Client work/ }).click();
	await expect(heading('Client work')).toBeVisible();

	// A 500 is treated differently from the 404 above: the page offers another try instead of
	// calling the team missing.
	await app.route(missing, (route) => route.fulfill({ status: 500 }));
	await app.route('**/members', (route) => route.fulfill({ status: 500 }));
	await app.reload();
	const tryAgain = app.getByRole('main').getByRole('button', { name: 'Try again' });
	await expect(app.getByText('Failed to load team data')).toBeVisible();
	// Only the team's own refusal is lifted. The members still fail, so their button shows no
	// number until the next try.
	await app.unroute(missing);
	await tryAgain.click();
	await expect(app.getByText('Couldn’t load who is in this team.')).toBeVisible();
	await expect(app.getByRole('button', { name: 'Members', exact: true })).toBeVisible();
	await app.unrouteAll();
	await tryAgain.click();
	await expect(app.getByRole('button', { name: 'Members 3' })).toBeVisible();
});

test('a half-typed invitation outlives a reload; whoever leaves a team leaves its page', async ({
	app,
	person
}) => {
	await app.goto('/teams');
	await app.getByRole('link', { name: /Design/ }).click();
	await app.getByRole('button', { name: 'Invite' }).click();
	await app.keyboard.type('bo.lund');
	await app.getByLabel('Role').selectOption('Admin');
	await app.reload();
	// The half-typed address and the role are both restored, with the form open again.
	await expect(app.getByLabel('Email')).toHaveValue('bo.lund');
	await expect(app.getByLabel('Role')).toHaveValue('Admin');
	await app.getByRole('button', { name: 'Send invitation' }).click();
	await expect(app.getByRole('alert')).toContainText('This is not a valid email address');
	await app.getByLabel('Email').fill('bo.lund@quillora.test');
	await app.keyboard.press('Enter');
	await expect(app.getByText('Invitation sent to bo.lund@quillora.test')).toBeVisible();

	// The person removes themselves, so the page they are on is no longer theirs to see.
	await app.getByRole('button', { name: `Remove ${person.username}` }).click();
	await action(app, 'Remove').click();
	await expect(app).toHaveURL('/teams');
	await expect(app.getByRole('link', { name: /Client work/ })).toBeVisible();
	await expect(app.getByRole('link', { name: /Design/ })).toBeHidden();
});
