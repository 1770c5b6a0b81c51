/*
 * Takes projects through their life in the interface, from creation and sharing to archive and
 * restoring. The first test lets an owner and two colleagues look at one project from separate
 * sessions, the second refuses writes at chosen moments, and the third holds back or fails what
 * the page reads. Refusals come from Playwright routes; what these let pass goes on to the
 * backend. Steps rely on what earlier ones have stored, so their order within a test matters.
 */
import { expect, signIn, test, type TestPerson } from './test.ts';

test('a project is shared with a team, looked at by a viewer, archived and restored', async ({
	app,
	person,
	browser
}) => {
	const [lena, omar] = (person as TestPerson & { colleagues: TestPerson[] }).colleagues;
	const visit = async (colleague: TestPerson) => {
		// `browser.newPage` comes with a context of its own, so the colleagues' sessions don't mix
		// with the owner's.
		const page = await browser.newPage();
		await signIn(page, { ...colleague, password: person.password });
		return page;
	};
	const lenas = await visit(lena!);
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');

	await app.goto('/projects');
	await main.getByRole('link', { name: 'Printed menus' }).click();
	await expect(main.getByText('1 with access')).toBeVisible();
	await main.getByRole('link', { name: 'Settings' }).click();
	await lenas.goto(app.url());
	// Before sharing, Lena meets a plain failure to load, and the page must not give away that the
	// project exists without being shared with her.
	await expect(lenas.getByRole('alert').first()).toContainText('Failed to load project');
	await expect(lenas.getByText('not shared')).toBeHidden();

	const team = main.getByLabel('Team', { exact: true });
	await team.selectOption('Design');
	await main.getByRole('button', { name: 'Save team' }).click();
	await expect(dialog).toContainText('Everyone on Design will be able to see this project');
	await dialog.getByRole('button', { name: 'Cancel' }).click();
	// Cancelling puts the select back as well, so the team has to be chosen again for the second
	// attempt.
	await expect(team.locator('option:checked')).toHaveText('No team');
	await expect(main.getByText('Via Design')).toBeHidden();
	await team.selectOption('Design');
	await main.getByRole('button', { name: 'Save team' }).click();
	await dialog.getByRole('button', { name: 'Share project' }).click();
	await expect(main.getByText('Via Design')).toBeVisible();
	await expect(main.getByText(`${lena!.username} · via team`)).toBeVisible();

	await lenas.goto('/projects');
	await lenas.getByRole('main').getByRole('link', { name: 'Printed menus' }).click();
	await expect(lenas.getByText('Shared with Design')).toBeVisible();
	// Access through the team includes editing. The status set here is also the one that restoring
	// has to bring back at the end.
	await lenas.getByLabel('Status').selectOption('Completed');
	await expect(lenas.getByText('Saved')).toBeVisible();
	await lenas.getByRole('main').getByRole('link', { name: 'Settings' }).click();
	// Editing stops short of access and deletion, which stay with the owner.
	await expect(lenas.getByText('Only the project owner can change who has access.')).toBeVisible();
	await expect(lenas.getByRole('heading', { name: 'Danger zone' })).toBeHidden();

	// Somebody's own entry counts before what the team may do
	await main.getByRole('button', { name: omar!.username }).click();
	// No role is chosen, so Omar gets the preset one, which his page shows to be view only.
	await main.getByRole('button', { name: 'Add member' }).click();
	// The Remove button tells that the entry has been stored; only then does Omar's visit make
	// sense.
	await expect(main.getByRole('button', { name: `Remove ${omar!.username}` })).toBeVisible();
	const omars = await visit(omar!);
	// The owner is still on the settings, so `/projects/12/settings` turns into `/projects/12`.
	await omars.goto(app.url().replace('/settings', ''));
	await expect(omars.getByText('View only')).toBeVisible();
	// Checked after "View only" has appeared, since a page that is still loading has no button
	// either.
	await expect(omars.getByRole('button', { name: 'New task' })).toHaveCount(0);
	await main.getByRole('button', { name: `Remove ${omar!.username}` }).click();
	await expect(dialog).toContainText('Everyone on Design can still see and edit this project');
	await dialog.getByRole('button', { name: 'Remove' }).click();
	await expect(dialog).toBeHidden();
	// With his own entry gone, what the team may do applies to Omar, so the buttons for new things
	// appear.
	await omars.reload();
	await expect(omars.getByRole('button', { name: 'New meeting' })).toBeVisible();

	await main.getByRole('button', { name: 'Archive project' }).click();
	// The page and the dialog have buttons of the same name, so each click is tied to its part of
	// the page.
	await dialog.getByRole('button', { name: 'Archive project' }).click();
	await expect(main.getByText('This project is archived.')).toBeVisible();
	await main.getByRole('link', { name: 'Back to project' }).click();
	await expect(main.getByText('cannot be filed here')).toBeVisible();
	await expect(main.getByRole('button', { name: 'New task' })).toBeHidden();
	await main.getByRole('link', { name: 'Projects' }).click();
	// Another project's link has to show first: an unfinished list would lack the archived project
	// too.
	await expect(main.getByRole('link', { name: 'Holm Coffee website' })).toBeVisible();
	await expect(main.getByRole('link', { name: 'Printed menus' })).toBeHidden();
	await main.getByLabel('Status').selectOption('Archived');
	await main.getByRole('link', { name: 'Printed menus' }).click();
	await main.getByRole('button', { name: 'Restore project' }).click();
	await dialog.getByRole('button', { name: 'Restore project' }).click();
	// Restoring returns to Lena's "Completed", not to a fixed starting status.
	await expect(main.getByLabel('Status').locator('option:checked')).toHaveText('Completed');
});

test('a new project gets its first task; refused changes keep what was typed', async ({ app }) => {
	const main = app.getByRole('main');
	const dialog = app.getByRole('dialog');
	let status = 500;
	// The handler reads `status` anew for each request, so assigning to it switches between
	// refusal and passing on. GET always passes, which keeps the pages loading. The braces in the
	// pattern cover the bare list address as well as everything below it.
	await app.route('**/api/v1/{projects,tasks}{,/**}', (route) =>
		route.request().method() === 'GET' || status === 200
			? route.continue()
			: route.fulfill({ status, json: { detail: 'The sky fell' } })
	);

	await app.goto('/projects');
	await main.getByRole('button', { name: 'New project' }).click();
	await dialog.getByLabel('Name').fill(' Opening party ');
	await app.keyboard.press('Enter');
	await expect(dialog.getByRole('alert')).toHaveText('Failed to create project: The sky fell');
	status = 200;
	// The name isn't typed again: the refused attempt has left it in the dialog. A double click
	// must still create one project only, which the single heading below confirms. The spaces
	// around the name are gone by then.
	await dialog.getByRole('button', { name: 'Create project' }).dblclick();
	await expect(main.getByRole('status')).toContainText('Project “Opening party” created.');
	await expect(main.getByRole('heading', { name: 'Opening party' })).toHaveCount(1);
	await main.getByRole('link', { name: 'Open project' }).click();

	const tasks = main.getByRole('link', { name: /^Tasks/ });
	await expect(tasks).toContainText('0');
	await main.getByRole('button', { name: 'New task' }).first().click();
	// Set after the dialog is open, so that only the sending is refused. The title stays for the
	// second attempt, which succeeds and raises the count from 0 to 1.
	status = 500;
	await dialog.getByLabel('Title').fill('Order balloons');
	await app.keyboard.press('Enter');
	await expect(dialog.getByRole('alert')).toHaveText('Failed to create task: The sky fell');
	status = 200;
	await dialog.getByRole('button', { name: 'Create task' }).click();
	await expect(dialog).toBeHidden();
	await expect(main.getByRole('link', { name: 'Order balloons' })).toBeVisible();
	await expect(tasks).toContainText('1');

	await main.getByRole('link', { name: /^Atoms/ }).click();
	await expect(app).toHaveURL(/\?tab=atoms$/);
	await expect(main.getByText('No atoms linked to this project yet')).toBeVisible();

	// The backend knows better than the page who may change what
	status = 403;
	await main.getByLabel('Status').selectOption('Completed');
	// A 403 gets wording of its own in place of the detail from the backend, and the select
	// returns to "Active".
	await expect(main.getByRole('alert')).toContainText('You have view access to this project');
	await expect(main.getByLabel('Status').locator('option:checked')).toHaveText('Active');
	status = 200;
	await main.getByRole('button', { name: 'Edit project details' }).click();
	await dialog.getByLabel('Description').fill('Cake for everybody');
	await dialog.getByRole('button', { name: 'Save changes' }).click();
	await expect(main.getByText('Cake for everybody')).toBeVisible();
	// A later change that succeeds clears the alert of the refused one.
	await expect(main.getByRole('alert')).toBeHidden();

	// Whoever has gone on by then hears of it too
	await main.getByRole('link', { name: 'Projects' }).click();
	await main.getByRole('button', { name: 'New project' }).click();
	// `left` holds the answer back until `leave` is called, so the refusal is sure to arrive after
	// the dialog has been left.
	const { promise: left, resolve: leave } = Promise.withResolvers<void>();
	// Playwright asks the newest matching route first. This one keeps the POST for itself, and
	// `fallback` hands each GET to the route from the start of the test.
	await app.route('**/api/v1/projects{,/}', async (route) => {
		if (route.request().method() === 'GET') return route.fallback();
		await left;
		await route.fulfill({ status: 500, json: { detail: 'The sky fell' } });
	});
	await dialog.getByLabel('Name').fill('Closing party');
	await app.keyboard.press('Enter');
	await expect(dialog.getByRole('button', { name: 'Creating…' })).toBeVisible();
	await app.goBack();
	await expect(dialog).toBeHidden();
	leave();
	// Searched in the whole page, as the dialog is gone. The message names the project because
	// nothing else on the page tells by now which one failed.
	await expect(app.getByRole('alert')).toHaveText(
		'“Closing party”: Failed to create project: The sky fell'
	);
});

test('an owner whose access list cannot be read is told so, and a refused role goes back', async ({
	app
}) => {
	const main = app.getByRole('main');
	const alert = main.getByRole('alert');
	await app.goto('/projects');
	await main.getByRole('link', { name: 'Holm Coffee website' }).click();
	await main.getByRole('button', { name: 'Edit project details' }).click();
	const name = app.getByRole('dialog').getByLabel('Name');
	const save = app.getByRole('dialog').getByRole('button', { name: 'Save changes' });
	await name.fill('Holm Coffee');
	// A handler that returns without answering leaves the request hanging, so the project stays
	// unread. The document shares the same form of address and has to pass, or the reload itself
	// would hang.
	await app.route(/projects\/\d+$/, (route) =>
		route.request().isNavigationRequest() ? route.continue() : undefined
	);
	await app.reload();
	// The unsaved name outlives the reload, but can't be saved while the project it belongs to is
	// still unread.
	await expect(name).toHaveValue('Holm Coffee');
	await expect(save).toBeDisabled();
	await app.unrouteAll();
	await app.reload();
	await save.click();
	await expect(main.getByRole('heading', { level: 1 })).toHaveText('Holm Coffee');

	await app.route(/projects\/\d+\/members$/, (route) => route.fulfill({ status: 500 }));
	await main.getByRole('link', { name: 'Settings' }).click();
	await expect(alert).toContainText("Couldn't load who has access");
	// A list that can't be read is no proof that somebody isn't the owner, so the page must not
	// claim it.
	await expect(main.getByText('Only the project owner')).toBeHidden();
	await app.unrouteAll();
	await alert.getByRole('button', { name: 'Try again' }).click();
	await main.getByRole('button', { name: /^lena/ }).click();
	await main.getByRole('button', { name: 'Add member' }).click();

	const role = main.getByRole('listitem').getByLabel('Role');
	// The pattern needs one more part after `members/`, so it refuses changes to a single member
	// and leaves the list readable.
	await app.route('**/members/*', (route) => route.fulfill({ status: 500 }));
	await role.selectOption('Editor');
	await main.getByRole('button', { name: 'Update role' }).click();
	await expect(alert).toContainText('Failed to update project member');
	await expect(role.locator('option:checked')).toHaveText('Viewer');
});
