/*
 * Goes through the team page with its sample data: folders of meetings, tasks, members, an
 * invitation and the settings. The helpers `tab`, `folder` and `press` confine a click to one
 * navigation or to the dialog. Requests for people, meetings and notifications are left hanging,
 * so the page has to show its content without them. From the first invitation on, requests other
 * than GET are collected, and at the end there must be none.
 */
import { expect, test } from './test.ts';

test('the sample team shows how meetings, tasks and people are laid out', async ({ app }) => {
	// Nothing of it needs an answer
	await app.route(/\/api\/v1\/(organizations\/people|meetings|notifications)/, () => {});
	await app.goto('/team');
	const tab = (name: string) =>
		app.getByRole('navigation', { name: 'Lighthouse studio content' }).getByText(name).click();
	const folder = (name: string) =>
		app.getByRole('navigation', { name: 'Folders' }).getByRole('button', { name }).click();
	const cards = app.getByRole('article');
	const dialog = app.getByRole('dialog');
	const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click();

	await expect(cards).toHaveCount(6);
	await app.getByRole('button', { name: 'Show all 7 meetings' }).click();
	await expect(cards).toHaveCount(7);
	await app.getByRole('button', { name: 'Show fewer meetings' }).click();
	await expect(cards).toHaveCount(6);
	await folder('Clients');
	await folder('Looking back');
	await folder('City museum');
	await expect(app.getByRole('region', { name: 'City museum' }).getByRole('article')).toHaveCount(
		4
	);
	// Four meetings stay below the six that are shown at first, so there is nothing to unfold.
	await expect(app.getByRole('button', { name: /^Show/ })).toHaveCount(0);

	await tab('Tasks');
	const tasks = app.getByRole('main').getByRole('checkbox');
	await expect(tasks).toHaveCount(3);
	await app.getByRole('button', { name: 'Remove flag' }).click();
	await app.getByRole('button', { name: 'Toggle flag filter' }).click();
	await expect(app.getByText('Showing flagged tasks only.')).toBeVisible();
	await expect(tasks).toHaveCount(1);

	await tab('Members');
	await expect(app.getByText("5 people can see this team's meetings and tasks.")).toBeVisible();
	await app.getByRole('button', { name: 'Add member' }).click();
	const sent: string[] = [];
	// `&&` skips GET, so loading more of the page doesn't count as sending.
	app.on('request', (request) => request.method() !== 'GET' && sent.push(request.url()));
	// Typed without a click, so the dialog has to put the focus into the email field itself. The
	// address lacks a dot in its domain: HTML's own rule for email fields would let it pass, but
	// no invitation may follow.
	await app.keyboard.type('sam@example');
	await press('Send invite');
	await expect(dialog.getByText('Invite sent')).toBeHidden();
	await app.keyboard.press('Escape');

	await tab('Tasks');
	// The filter outlives the visit to another tab, and so does its effect on the list.
	await expect(
		app.getByRole('button', { name: 'Toggle flag filter', pressed: true })
	).toBeVisible();
	await expect(tasks).toHaveCount(1);
	await tab('Members');
	await app.getByRole('button', { name: 'Add member' }).click();
	await dialog.getByLabel('Email').fill('sam@example.com');
	await press('Send invite');
	await expect(dialog.getByText('Invite sent')).toBeVisible();
	await expect(dialog.getByLabel('Email')).toHaveValue('sam@example.com');
	await press('Copy link');
	await expect(dialog.getByText('Copied')).toBeVisible();
	await press('Close');

	await app.getByRole('button', { name: 'Team settings' }).click();
	await dialog.getByLabel('Team name').fill('Another name');
	await dialog
		.getByLabel('Choose a logo')
		.setInputFiles({ name: 'logo.png', mimeType: 'image/png', buffer: Buffer.from('png') });
	// A data address means that the logo is read within the browser and not uploaded.
	await expect(dialog.getByAltText('Team Logo')).toHaveAttribute('src', /^data:image\/png/);
	await press('Save changes');
	// Saving the settings leaves the sample team's name as it was.
	await expect(app.getByRole('heading', { level: 1 })).toHaveText('Lighthouse studio');
	expect(sent).toEqual([]);
});
