/*
 * Drives the contacts page in a browser through searching, adding, editing and deleting, and
 * checks what stays on screen when a request fails. Playwright routes stand between the page and
 * the backend: they refuse a write, delay it, or let it through and drop its answer. The steps of
 * a test build on each other: a failed save leaves an alert, a reload shows that the draft
 * outlives the page, and a later retry clears it. A route therefore has to be in place before the
 * press it is meant for, and lifted or switched over before the retry.
 */
import { expect, test } from './test.ts';

test('a contact is found by typing, with everything that is linked to them', async ({ app }) => {
	// Holds the query string of each request for the list. The exact comparison of the path leaves
	// out requests for a single contact, and listening starts before `goto`, so the first load is
	// recorded too, as ''.
	const searches: string[] = [];
	app.on('request', (request) => {
		const { pathname, search } = new URL(request.url());
		if (pathname === '/api/v1/contacts') searches.push(search);
	});
	await app.goto('/contacts');
	const people = app.getByRole('main').getByRole('listitem');
	await expect(people).toHaveCount(5);

	await app.getByLabel('Search contacts').pressSequentially('maja');
	await expect(people).toHaveCount(1);
	// Four letters are typed one by one, yet one search goes out, for the whole word. A request
	// per letter would add '?q=m', '?q=ma' and '?q=maj' here.
	expect(searches).toEqual(['', '?q=maja']);
	await app.getByRole('button', { name: 'Maja Holm' }).click();
	const details = app.getByRole('article', { name: 'Maja Holm' });
	await expect(details.getByRole('listitem').filter({ hasText: 'Meeting' })).toContainText(
		'94% confidence'
	);
	await expect(details.getByRole('listitem').filter({ hasText: 'invoice' })).toBeVisible();

	await app.getByLabel('Search contacts').fill('nobody');
	await expect(app.getByText('No contacts match “nobody”')).toBeVisible();
	await app.getByRole('button', { name: 'Clear search' }).click();
	await expect(people.filter({ hasText: 'Priya Nair' })).toBeVisible();
	// The open contact stays open although the search for “nobody” had taken its row out of the
	// list.
	await expect(details).toBeVisible();
});

test('what could not be saved waits in the same form; a refused deletion keeps asking', async ({
	app
}) => {
	await app.goto('/contacts');
	// The route below reads this variable at each write, so the test changes the backend's
	// behaviour by assigning to it, without a new route.
	let status = 500;
	let writes = 0;
	await app.route('**/api/v1/contacts**', async (route) => {
		if (route.request().method() === 'GET') return route.continue();
		writes++;
		// Long enough for a second press
		await new Promise((resolve) => setTimeout(resolve, 300));
		// `writes` goes up before the wait and `status` is read after it, so a write is counted
		// while its answer is still to come.
		await (status === 200 ? route.continue() : route.fulfill({ status, body: '{}' }));
	});
	const dialog = app.getByRole('dialog');

	await app.getByRole('button', { name: 'New contact' }).click();
	await dialog.getByLabel('Name').fill(' Nora Lind ');
	await dialog.getByLabel('Notes').fill('Bakes on Fridays');
	// The second click falls into the 300 ms in which the first write is held. If it were sent as
	// well, `writes` would be 2 below.
	await dialog.getByRole('button', { name: 'Add Contact' }).dblclick();
	// The name was typed with spaces around it; the quotes close right at its letters, so it has
	// been trimmed.
	await expect(app.getByRole('alert')).toContainText('“Nora Lind” has not been saved. HTTP 500');
	await expect(dialog).toBeHidden();
	expect(writes).toBe(1);
	await app.getByRole('alert').getByRole('button', { name: 'Try again' }).click();
	// Waits until the retry has reached the route. A reload before that could come ahead of the
	// request.
	await expect.poll(() => writes).toBe(2);
	await app.reload();
	await expect(app.getByRole('alert')).toContainText('“Nora Lind” has not been saved.');

	status = 200;
	await app.getByRole('button', { name: 'New contact' }).click();
	// “New contact” brings back the draft that failed, even after the reload. Once it is saved,
	// the same button opens an empty form.
	await expect(dialog.getByLabel('Notes')).toHaveValue('Bakes on Fridays');
	await dialog.getByRole('button', { name: 'Add Contact' }).click();
	await expect(dialog).toBeHidden();
	await expect(app.getByRole('alert')).toBeHidden();
	await app.getByRole('button', { name: 'Nora Lind Bakes on Fridays' }).click();
	await app.getByRole('button', { name: 'New contact' }).click();
	await expect(dialog.getByLabel('Name')).toHaveValue('');
	await app.keyboard.press('Escape');

	await app.getByRole('button', { name: 'Edit' }).click();
	await dialog.getByLabel('Notes').fill('');
	await dialog.getByLabel('Phone').fill('+47 900 00 000');
	await app.keyboard.press('Enter');
	const details = app.getByRole('article', { name: 'Nora Lind' });
	await expect(details).toContainText('+47 900 00 000');
	// An emptied field has to be saved as empty. If it were left out of the change, the old note
	// would still be here.
	await expect(details).not.toContainText('Bakes');

	status = 403;
	await app.getByRole('button', { name: 'Delete' }).click();
	await dialog.getByRole('button', { name: 'Delete contact' }).click();
	await expect(dialog.getByRole('status')).toContainText('You do not have access');
	// Asking again can't help against a 403, so there is no “Try again”. The dialog stays open
	// with its own button, which works as soon as access is given.
	await expect(dialog.getByRole('button', { name: 'Try again' })).toBeHidden();
	status = 200;
	await dialog.getByRole('button', { name: 'Delete contact' }).click();
	await expect(app.getByText('No contact selected')).toBeVisible();
	await expect(app.getByRole('button', { name: 'Nora Lind' })).toBeHidden();
});

test('a contact whose answer got lost is there once; links that cannot be read are not none', async ({
	app
}) => {
	await app.goto('/contacts');
	const alert = app.getByRole('main').getByRole('alert');
	// Without stars at the end the pattern matches the bare address, to which new contacts are
	// posted.
	await app.route('**/api/v1/contacts', async (route) => {
		if (route.request().method() === 'GET') return route.continue();
		// The backend receives the contact and answers, then the page is told that the request
		// failed. The retry below therefore sends a contact that exists already.
		await route.fetch();
		await route.abort();
	});
	await app.getByRole('button', { name: 'New contact' }).click();
	// Types without choosing a field, so the dialog has to put the focus on the name by itself.
	await app.keyboard.type('Nora Lind');
	await app.keyboard.press('Enter');
	await expect(alert).toContainText('“Nora Lind” has not been saved.');
	await app.unrouteAll();
	await alert.getByRole('button', { name: 'Try again' }).click();
	await expect(alert).toBeHidden();
	await app.reload();
	const nora = app.getByRole('main').getByRole('button', { name: 'Nora Lind' });
	// Counted after a reload, from a list that was loaded anew. A retry that made a second contact
	// would give 2.
	await expect(nora).toHaveCount(1);

	await app.route('**/links', (route) => route.fulfill({ status: 500 }));
	await nora.click();
	await expect(alert).toContainText('Couldn’t load what is linked to Nora Lind.');
	await expect(app.getByText('Nothing linked yet')).toBeHidden();
	await app.unrouteAll();
	await alert.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByText('Nothing linked yet')).toBeVisible();
});

test('changes that could not be saved wait with their own contact', async ({ app }) => {
	await app.goto('/contacts');
	const dialog = app.getByRole('dialog');
	const alerts = app.getByRole('main').getByRole('alert');
	// Opens a contact by name and saves a new note. It doesn't wait for the outcome, so the caller
	// checks the alert before going on.
	const note = async (name: string, text: string) => {
		await app.getByRole('main').getByRole('button', { name }).click();
		await app.getByRole('article', { name }).getByRole('button', { name: 'Edit' }).click();
		await dialog.getByLabel('Notes').fill(text);
		await dialog.getByRole('button', { name: 'Save' }).click();
	};
	await app.route('**/api/v1/contacts/*', async (route) =>
		route.request().method() === 'GET' ? route.continue() : route.fulfill({ status: 500 })
	);
	await note('Maja Holm', 'Knows the landlord');
	await expect(alerts).toHaveText(/“Maja Holm” has not been saved. HTTP 500/);
	await note('Priya Nair', 'Calls on Mondays');
	await expect(alerts).toHaveCount(2);
	await app.unrouteAll();
	await app.reload();
	await alerts.filter({ hasText: 'Maja Holm' }).getByRole('button', { name: 'Try again' }).click();
	// A single pattern wants a single element, so this also says that Maja's alert has gone while
	// Priya's is left.
	await expect(alerts).toHaveText(/“Priya Nair” has not been saved/);
	await app.getByRole('main').getByRole('button', { name: 'Maja Holm' }).click();
	// The text was typed before the reload and refused then, so the retry must have taken it from
	// what the browser kept.
	await expect(app.getByRole('article')).toContainText('Knows the landlord');
});
