/*
 * Works through the tabs and dialogs of a single meeting: editing, saving, reprocessing, deleting
 * and making tasks. Each test first turns a meeting's name into its number and opens that page. A
 * thread through most of them is that typed text outlives a change of tab, a refused request or a
 * reload, which is why reloads stand between filling a field and saving it. Routes registered for
 * one request make the first attempt fail and let the next one through.
 */
import { meetingNamed } from './meetings.ts';
import { expect, headersOf, test } from './test.ts';

const kickoff = 'Website relaunch kickoff';

test('what was said becomes a better summary, and a promise a task', async ({
	app,
	person,
	request
}) => {
	await app.goto(`/meeting/${await meetingNamed(request, person, kickoff)}`);
	// Looks only inside the group of tabs, as a word like "summary" may also be part of another
	// button's name.
	const tab = (name: string) =>
		app.getByRole('group', { name: 'Meeting content' }).getByRole('button', { name }).click();
	// The exact match applies to texts only. A regular expression has to bring its own anchors, as
	// the one for the action button does.
	const button = (name: string | RegExp) => app.getByRole('button', { name, exact: true });

	await tab('summary');
	await button('Edit text').click();
	const editor = app.getByLabel('Meeting summary, in markdown');
	await expect(editor).toHaveValue(/## Overview/);
	await editor.fill('## In short\n\nWe open with the **menu page**.');
	// Leaving the tab with the text unsaved and coming back shows that the draft is kept without a
	// reload or a save.
	await tab('minutes');
	await expect(app.getByText('Fallback used · requested claude-opus-5')).toBeVisible();
	await tab('summary');
	await expect(editor).toHaveValue(/In short/);
	await button('Save').click();
	await expect(app.getByRole('heading', { name: 'In short' })).toBeVisible();
	await expect(app.getByRole('strong').getByText('menu page')).toBeVisible();

	await button('Rerun summary').click();
	await expect(button('Refreshing…')).toBeDisabled();
	await expect(app.getByText('Summary and action points updated!')).toBeVisible();
	await expect(button('Rerun summary')).toBeEnabled();
	// The saved text began with "In short". Finding "Overview" again shows that the rerun has
	// replaced it, and not merely reported success.
	await expect(app.getByRole('heading', { name: 'Overview' })).toBeVisible();

	await tab('source');
	await button(/^(Action|Create action point .*)$/)
		.first()
		.click();
	const dialog = app.getByRole('dialog');
	await dialog.getByLabel('Action point').fill('Water the plants');
	await dialog.getByRole('button', { name: 'Save' }).click();
	await expect(dialog).toHaveCount(0);
	await tab('action points');
	const point = app.getByRole('listitem').filter({ hasText: 'Water the plants' });
	await expect(point).toContainText('Unassigned');
	await point.getByRole('button', { name: 'Make a task' }).click();
	await expect(app.getByText('Task created.')).toBeVisible();
	await expect(point.getByRole('button', { name: /^Open task #\d+$/ })).toBeVisible();

	// A task of its own: refused once, the text stays
	await app.route('**/api/v1/tasks/', (route) => route.fulfill({ status: 500 }), { times: 1 });
	await button('Add task').click();
	await expect(dialog.getByLabel('Share with')).toBeEnabled();
	// The list is waited for until it can be used; before that its choice might not be made yet.
	// One team is chosen without anybody touching it.
	await expect(dialog.getByLabel('Share with').locator(':checked')).toHaveText('Design');
	const title = dialog.getByLabel('Title');
	// The empty title is turned down without a request. Had one been sent, it would have used up
	// the single refusal above, and the failure expected after the next press would not come.
	await title.press('Control+Enter');
	await expect(dialog.getByRole('alert')).toHaveText('Title is required');
	await title.fill('Order the signs');
	await title.press('Control+Enter');
	await expect(dialog.getByRole('alert')).toHaveText('Failed to create task. Please try again.');
	await app.reload();
	// The dialog has come back by itself after the reload, with the title in it.
	await expect(title).toHaveValue('Order the signs');
	// The wait is set up before the keys are pressed, since the request could otherwise be gone
	// before anybody listened.
	const sent = app.waitForRequest('**/api/v1/tasks/');
	await title.press('Control+Enter');
	// Fields left empty still have a set form: a sentence for the description and null for the
	// date. Further fields in the request don't disturb this comparison.
	expect((await sent).postDataJSON()).toMatchObject({
		title: 'Order the signs',
		description: 'No description provided',
		due_date: null,
		user_notes: `Created from meeting: ${kickoff}`
	});
	await expect(dialog).toHaveCount(0);
});

test('a meeting stays with its team when only its title changes', async ({
	app,
	person,
	request,
	context
}) => {
	// Without an answer the page doesn't know the teams when the title is saved. The meeting must
	// still be in "Design" at the end, so the save may not clear a team it couldn't show.
	await app.route('**/api/v1/teams/', (route) => route.abort());
	await app.goto(`/meeting/${await meetingNamed(request, person, kickoff)}`);
	await app.getByRole('button', { name: 'settings' }).click();
	await app.getByLabel('Title').fill('Relaunch');
	// The heading follows the field while somebody types, before anything is saved.
	await expect(app.getByRole('heading', { name: 'Relaunch' })).toBeVisible();
	await app.getByRole('button', { name: 'Save changes' }).click();
	await expect(app.getByText('Saved', { exact: true })).toBeVisible();

	await app.unroute('**/api/v1/teams/');

	// A second tab, which has never seen the next title, must not take it back
	const other = await context.newPage();
	await other.goto(app.url());
	// The settings are opened while the title is still "Relaunch", so this form starts out with
	// what will soon be the old title.
	await other.getByRole('button', { name: 'settings' }).click();
	await app.bringToFront();
	await app.getByLabel('Title').fill('Relaunch in May');
	await app.getByRole('button', { name: 'Save changes' }).click();
	await expect(app.getByText('Saved', { exact: true })).toBeVisible();
	// Stands for somebody coming back to the tab. The form has to take up the new title from this,
	// as the page isn't loaded again.
	await other.evaluate(() => window.dispatchEvent(new Event('focus')));
	await expect(other.getByLabel('Title')).toHaveValue('Relaunch in May');
	// Only the description is changed here. If the old title were sent along with it, the reload
	// of the first tab would show "Relaunch" instead of "Relaunch in May".
	await other.getByLabel('Description').fill('Both shops');
	await other.getByRole('button', { name: 'Save changes' }).click();
	await expect(other.getByText('Saved', { exact: true })).toBeVisible();
	await other.close();

	await app.reload();
	await expect(app).toHaveTitle('Relaunch in May');
	await expect(app.getByRole('definition').getByText('Design')).toBeVisible();

	// It is with whom the owner says, and the people in it are found by their names
	await app.getByRole('button', { name: 'Edit', exact: true }).click();
	await app.getByRole('button', { name: 'Remove Maja Holm' }).click();
	await app.getByRole('button', { name: 'Save', exact: true }).click();
	await expect(app.getByText('Maja Holm')).toHaveCount(0);
	await expect(app.getByRole('listitem').getByText('Jonas Weber')).toBeVisible();
});

test('a meeting is processed again with another template, and then deleted', async ({
	app,
	person,
	request
}) => {
	const id = await meetingNamed(request, person, 'Recorded call');
	const headers = await headersOf(request, person);
	const record = `/api/v1/meetings/${id}`;
	await app.goto(`/meeting/${id}`);
	await app.getByRole('button', { name: 'summary' }).click();
	await app.getByRole('button', { name: 'Change', exact: true }).click();
	const dialog = app.getByRole('dialog');
	await expect(dialog.getByLabel('Transcription')).not.toBeChecked();
	await dialog.getByLabel('Quillora Template').selectOption('Gold Standard Meeting');
	// The template brings its own choice of results, so the box is ticked without a click on it.
	await expect(dialog.getByLabel('Meeting Minutes')).toBeChecked();

	// The work may be over before the page has loaded anew, which so sees its beginning until then
	await app.route('**/api/v1/media/*/reprocess', async (route) => {
		const response = await route.fetch();
		// The record is read as soon as the work has been accepted, and by a request that the
		// page's routes don't touch. The page is then given this same answer for each question
		// until the route is removed.
		const atWork = await request.get(record, { headers });
		await app.route(`**${record}`, (question) => question.fulfill({ response: atWork }));
		await route.fulfill({ response });
	});
	// The route registered last is asked first. This one takes the first attempt and is then used
	// up, so the second attempt falls to the one above.
	await app.route('**/api/v1/media/*/reprocess', (route) => route.abort(), { times: 1 });
	await dialog.getByRole('button', { name: 'Reprocess' }).click();
	await expect(dialog.getByRole('alert')).toContainText('Could not start reprocessing: ');
	await dialog.getByRole('button', { name: 'Reprocess' }).click();
	await expect(app.getByText("You can leave this page; we'll keep working.")).toBeVisible();
	await expect(app.getByRole('button', { name: 'Delete' })).toHaveCount(0);
	// From here on the page sees the real record again, and "Delete", absent during the work, can
	// come back. That may take as long as the work does, hence the longer wait below.
	await app.unroute(`**${record}`);

	await app.getByRole('button', { name: 'Delete' }).click({ timeout: 30_000 });
	await dialog.getByRole('button', { name: 'Delete meeting' }).click();
	await expect(app).toHaveURL(/\/meetings/);
});

test('what somebody writes on a phone survives a reload', async ({ app, person, request }) => {
	await app.setViewportSize({ width: 390, height: 844 });
	await app.goto(`/meeting/${await meetingNamed(request, person, kickoff)}`);
	await app.getByRole('button', { name: 'Edit segment at 00:00:08' }).click();
	const segment = app.getByLabel('Edit transcript segment');
	await segment.fill('The second shop opens in May.');
	// Somebody slips: what is typed stays where it is
	await app.getByRole('button', { name: 'Edit segment at 00:00:00' }).click();
	// The click on another segment doesn't open it. The focus goes back to the one with unsaved
	// text, so there is one draft at a time.
	await expect(segment).toBeFocused();
	await app.reload();
	await expect(segment).toHaveValue('The second shop opens in May.');
	await app.getByRole('button', { name: 'Save', exact: true }).click();
	await expect(app.getByRole('button', { name: /^Play .* opens in May/ })).toBeVisible();

	await app.getByRole('button', { name: 'Create action point from segment at 00:00:08' }).click();
	const dialog = app.getByRole('dialog');
	await dialog.getByLabel('Action point').fill('Tell the printer');
	// A dialog with text in it comes back open after a reload, just like the segment before.
	await app.reload();
	await expect(dialog.getByLabel('Action point')).toHaveValue('Tell the printer');
	await dialog.getByRole('button', { name: 'Cancel' }).click();

	// An empty summary can't be saved, but it can be left
	await app.getByRole('button', { name: 'summary' }).click();
	await app.getByRole('button', { name: 'Edit', exact: true }).last().click();
	const cancel = app.getByRole('button', { name: 'Cancel' });
	await expect(app.getByLabel('Meeting summary, in markdown')).toHaveValue(/Overview/);
	// "Cancel" isn't offered while the text is as it was. It appears once the text has been
	// emptied, and the click further down waits for that.
	await expect(cancel).toBeHidden();
	await app.getByLabel('Meeting summary, in markdown').fill('');
	await cancel.click();
	await expect(app.getByRole('heading', { name: 'Overview' })).toBeVisible();
});
