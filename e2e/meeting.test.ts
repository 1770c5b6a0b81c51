/*
 * Follows an open meeting page through changes that come from outside it: processing that ends,
 * another person signing in, a backend that stays silent, and a link to another moment. After the
 * first load the page mostly has to notice these by itself, so the tests change the surroundings
 * and then wait, without loading it again. The one reload serves to show that a draft in the
 * export dialog is kept.
 */
import { meetingNamed } from './meetings.ts';
import { addPerson, expect, signIn, test } from './test.ts';

test('a failed meeting is processed again, and its page turns into the finished one', async ({
	app,
	person,
	request
}) => {
	await app.goto(`/meeting/${await meetingNamed(request, person, 'Planning round')}`);
	await expect(app.getByRole('heading', { name: 'Processing failed' })).toBeVisible();
	await expect(app.getByText('The recording could not be read to its end.')).toBeVisible();
	await app.getByRole('button', { name: 'Retry processing' }).click();
	await expect(app.getByText("You can leave this page; we'll keep working.")).toBeVisible();
	const tabs = app.getByRole('group', { name: 'Meeting content' });
	// Nothing here reloads the page, so it must learn of the finished work on its own. The long
	// wait covers the processing itself.
	await expect(tabs).toBeVisible({ timeout: 30_000 });
	await expect(app.getByText('Ready', { exact: true })).toBeVisible();
	await expect(tabs.getByRole('button', { pressed: true })).toHaveText('source');
	await expect(app).toHaveTitle('Planning round');
});

test('a meeting goes with the person who may see it', async ({ app, person, request, context }) => {
	const id = await meetingNamed(request, person, 'Recorded call');
	await app.goto(`/meeting/${id}`);
	await expect(app.getByRole('heading', { name: 'Recorded call' })).toBeVisible();
	// Both tabs share one context and so its cookies. Signing in here changes the person for the
	// first tab too, which must then drop what only the earlier one may see.
	const otherTab = await context.newPage();
	await signIn(otherTab, await addPerson(request));
	await expect(app.getByRole('heading', { name: '404' })).toBeVisible();
	await expect(app.getByText('Recorded call')).toHaveCount(0);
});

test('with a silent backend the meeting stands, and waits for nothing that it doesn’t need', async ({
	app,
	person,
	request
}) => {
	const address = `/meeting/${await meetingNamed(request, person, 'Website relaunch kickoff')}`;
	// The slash after the number matters: it silences what lies below a meeting, such as
	// "meetings/12/x", but not the meeting's own record at "meetings/12".
	const silent = /api\/v1\/(meetings\/\d+\/|users|teams|notifications|contracts|media)/;
	// An empty handler leaves the request open, so the page gets neither an answer nor an error.
	await app.route(silent, () => {});
	let answer = () => {};
	const asked = new Promise<void>((resolve) => (answer = resolve));
	await app.route(`**/api/v1${address.replace('meeting', 'meetings')}`, async (route) => {
		await asked;
		await route.continue();
	});
	await app.goto(address);
	await expect(app.getByRole('heading', { name: 'Loading this meeting' })).toBeVisible();
	answer();
	await expect(app.getByText('Loading the transcript…')).toBeVisible();

	// Its owner is known by the sign-in alone
	await app.getByRole('button', { name: 'settings' }).click();
	await app.getByLabel('Title').fill('Relaunch');
	await app.getByRole('button', { name: 'Save changes' }).click();
	await expect(app.getByText('Saved', { exact: true })).toBeVisible();

	// A tablet is turned
	await app.getByRole('button', { name: 'Export', exact: true }).click();
	const dialog = app.getByRole('dialog', { name: 'Export meeting' });
	await dialog.getByText('Send via email').click();
	await dialog.getByLabel('Message').fill('Here it is');
	// Turning the tablet changes the width, and with it perhaps the layout. The open dialog has to
	// come through with its text.
	await app.setViewportSize({ width: 800, height: 1200 });
	await expect(dialog.getByLabel('Message')).toHaveValue('Here it is');
	await app.reload();
	await expect(dialog.getByLabel('Message')).toHaveValue('Here it is');
});

test('a link leads to another moment of the open meeting', async ({ app, person, request }) => {
	const address = `/meeting/${await meetingNamed(request, person, 'Website relaunch kickoff')}`;
	await app.goto(`${address}?t=20`);
	const time = () =>
		app.getByLabel('Recording').evaluate((player: HTMLMediaElement) => player.currentTime);
	// The player can only jump once it knows the recording, so the time is asked for repeatedly
	// until it fits.
	await expect.poll(time).toBe(20);
	await app.getByRole('button', { name: 'summary' }).click();
	// Opening the address directly would load the whole page anew. A link inside the page lets the
	// open meeting itself deal with the new moment, here with another tab in front.
	await app.evaluate((href) => {
		const link = Object.assign(document.createElement('a'), { href, textContent: 'A moment' });
		document.querySelector('main')!.prepend(link);
	}, `${address}?t=65`);
	await app.getByRole('link', { name: 'A moment' }).click();
	await expect.poll(time).toBe(65);
});
