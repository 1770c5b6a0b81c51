/*
 * These browser tests work through a single task's page with Playwright, against a backend that
 * really stores what is sent. Each test creates a task or looks one up through `ask`, drives the
 * page by its labels and buttons, and then checks either the page or the stored task. Failures are
 * staged with `route`, which answers with an error, holds an answer back or drops it, so much of
 * what is checked is what the page keeps, undoes or repeats. Steps within a test build on earlier
 * ones: a subtask renamed or abandoned early on is counted again at the end, so they can't be
 * reordered freely.
 */
import type { Page } from '@playwright/test';
import { expect, signIn, test, type TestPerson } from './test.ts';

/** Asks the backend in the name of whoever is signed in on a page. */
async function ask(page: Page, method: string, path: string, data?: unknown) {
	// The token is read inside the page, so the page must already be on the app's origin and
	// signed in. Without the `auth` entry, `JSON.parse(null)` gives null and reading `.token`
	// throws.
	const token = await page.evaluate(() => JSON.parse(localStorage.getItem('auth')!).token);
	const headers = { Authorization: `Bearer ${token}` };
	// Requests made through `page.request` are not caught by the handlers set with `route`, so a
	// test can ask the backend while the page's own calls are being refused. An error status does
	// not throw here, but a body that is not JSON does.
	return (await page.request.fetch(path, { method, headers, data })).json();
}

const pasteScreenshot = (page: Page) =>
	page.evaluate(async () => {
		// The picture only has to exist on the app's own origin, so the favicon serves as the
		// screenshot.
		const picture = await (await fetch('/favicon.png')).blob();
		const clipboardData = new DataTransfer();
		clipboardData.items.add(new File([picture], 'screen.png', { type: 'image/png' }));
		// The event is sent from the body and has to bubble, or a listener on the document or
		// window would not hear it.
		document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
	});

test('a task is worked on: refused changes go back, a screenshot waits until it is sent', async ({
	app
}) => {
	const main = app.getByRole('main');
	const { id } = await ask(app, 'POST', '/api/v1/tasks/', { title: 'Call Ann' });
	// Answers 500 to each matching request until `unrouteAll` is called, so each use below is
	// paired with one.
	const refuse = (pattern: RegExp) => app.route(pattern, (route) => route.fulfill({ status: 500 }));
	await app.goto(`/tasks/${id}`);
	await expect(main.getByText('Nothing logged yet')).toBeVisible();

	await main.getByRole('button', { name: "Edit this task's title" }).click();
	await main.getByLabel('Task notes').fill('She is **back** on Monday');
	// The notes have not been saved yet. The reload shows that the typed text and the open editor
	// both survive without a save.
	await app.reload();
	await expect(main.getByLabel('Task notes')).toHaveValue('She is **back** on Monday');
	await main.getByRole('button', { name: 'Save', exact: true }).click();
	// The asterisks are gone because the saved notes are shown as Markdown; the editor above still
	// held them literally.
	await expect(main.getByText('She is back on Monday')).toBeVisible();

	await main.getByLabel('New subtask').fill('Find her number');
	await main.getByLabel('New subtask').press('Enter');
	await main.getByLabel('New subtask').fill('Ask Bo instead');
	await main.getByLabel('New subtask').press('Enter');
	// This subtask stays abandoned up to the completion dialog, where it counts as not done.
	await main.getByLabel('Status of subtask Ask Bo instead').selectOption('Abandoned');
	await main.getByRole('button', { name: 'Edit subtask Find her number' }).click();
	await main.getByLabel('Subtask name').fill('Find the number');
	await main.getByLabel('Subtask name').press('Enter');
	await expect(main.getByLabel('Status of subtask Find the number')).toHaveValue('open');

	// The pattern covers changes to a checklist item and to the task itself, such as
	// `/api/v1/tasks/12`. An address like `/api/v1/tasks/12/workflow` does not match, because
	// nothing may follow the number.
	await refuse(/\/checklist\/|\/tasks\/\d+$/);
	await main.getByLabel('Status of subtask Find the number').selectOption('Done');
	await expect(main.getByText('Failed to update checklist item')).toBeVisible();
	// The choice was shown as "Done" first, so the page has to put the old value back once the
	// refusal arrives.
	await expect(main.getByLabel('Status of subtask Find the number')).toHaveValue('open');
	await main.getByLabel('Priority').selectOption('Highest');
	await expect(main.getByText("Could not change this task's priority.")).toBeVisible();
	// The task was created with a title alone, so "Medium" is the priority it had before the
	// refused change.
	await expect(main.getByLabel('Priority').locator('option:checked')).toHaveText('Medium');
	await main.getByRole('button', { name: 'Dismiss' }).click();
	await app.unrouteAll();

	await refuse(/\/attachments$/);
	await pasteScreenshot(app);
	const waiting = main.getByRole('button', { name: 'Remove screen.png from this update' });
	await expect(waiting).toBeVisible();
	// Nothing has been typed, so this update consists of the screenshot alone.
	await main.getByRole('button', { name: 'Send this update' }).click();
	await expect(main.getByText('so the update was not sent')).toBeVisible();
	// The upload comes before the update. When it fails, the update is held back and the picture
	// stays in the box, ready for the same button to be pressed again.
	await expect(waiting).toBeVisible();
	await app.unrouteAll();
	await main.getByRole('button', { name: 'Send this update' }).click();
	const entry = main.getByRole('article').filter({ hasText: 'You' });
	await expect(entry.getByText('Attachment', { exact: true })).toBeVisible();
	await expect(entry.getByRole('link', { name: 'Open screen.png' })).toBeVisible();
	await expect(waiting).toBeHidden();

	// Somebody else was quicker
	await ask(app, 'PATCH', `/api/v1/tasks/${id}/toggle-completed`);
	// The task is already completed in the backend, while the page still shows the button for
	// completing it. A blind toggle would reopen it, which the check on `completed` at the end
	// would catch.
	await main.getByRole('button', { name: 'Complete & return to Flow' }).click();
	const dialog = app.getByRole('dialog');
	// The two are "Find the number", still open after its refused change, and "Ask Bo instead",
	// which is abandoned.
	await expect(dialog).toContainText('2 subtasks on this task are not done yet.');
	await dialog.getByRole('button', { name: 'Set all to done & complete' }).click();
	await expect(app).toHaveURL('/flow');
	const { task, checklist_items } = await ask(app, 'GET', `/api/v1/tasks/${id}/workflow`);
	expect(task.completed).toBe(true);
	expect(checklist_items.map(({ status }: { status: string }) => status)).toEqual(['done', 'done']);
});

test('whatever is half written is there after a reload, and gone once it is sent', async ({
	app
}) => {
	const main = app.getByRole('main');
	const tasks = await ask(app, 'GET', '/api/v1/tasks/');
	// The task comes with the test's person and is found by how its title begins. If there were
	// none, `find` would give undefined and the destructuring would throw.
	const { id } = tasks.find(({ title }: { title: string }) => title.startsWith('Write the text'));
	// Maps the label of each text box to the step that brings it up. Boxes that are on the page
	// from the start have an empty step.
	const boxes = {
		'New subtask': () => {},
		'Name of the new child subtask': () =>
			main.getByRole('button', { name: '+ Subtask' }).first().click(),
		'Write an update on this task': () => {},
		'Reply to this update': () =>
			main.getByRole('button', { name: 'Reply', exact: true }).first().click(),
		'Edit the draft': () => main.getByRole('button', { name: 'Edit draft' }).click(),
		'Edit the text': () => main.getByRole('button', { name: 'Edit', exact: true }).last().click()
	};
	const box = (name: string) => main.getByLabel(name, { exact: true });
	await app.goto(`/tasks/${id}`);
	for (const [name, open] of Object.entries(boxes)) {
		await open();
		// Each box gets its own name as text, so a draft restored into the wrong box would show.
		await box(name).fill(`Half: ${name}`);
	}
	await app.reload();
	// None of the opening steps is repeated after the reload, so a box hidden behind a button must
	// come back open along with its text.
	for (const name of Object.keys(boxes)) await expect(box(name)).toHaveValue(`Half: ${name}`);

	await box('Write an update on this task').press('Enter');
	await expect(box('Write an update on this task')).toHaveValue('');
	await box('Name of the new child subtask').press('Enter');
	await expect(box('Name of the new child subtask')).toBeHidden();
	await main.getByRole('button', { name: 'Save edits' }).click();
	await expect(box('Edit the draft')).toBeHidden();

	// The page is left before the answer comes, and hears of it elsewhere
	let refuse = () => {};
	await app.route('**/checklist', async (route) => {
		// The request hangs until `refuse` is called. Before it arrives, `refuse` is an empty
		// function and calling it would release nothing, which is why the test waits for `asked`
		// first.
		await new Promise<void>((resolve) => (refuse = resolve));
		await route.fulfill({ status: 500 });
	});
	// The wait is set up before the key is pressed, as a request sent earlier would be missed.
	const asked = app.waitForRequest('**/checklist');
	await box('New subtask').press('Enter');
	await asked;
	await main.getByRole('link', { name: '← Tasks' }).click();
	await expect(app.getByRole('heading', { name: 'Tasks', exact: true })).toBeVisible();
	refuse();
	await expect(
		app.getByRole('alert').filter({ hasText: 'start page”: Failed to add checklist item' })
	).toBeVisible();
	await app.goBack();
	// The refused text is back in its box, while the update that was sent leaves no draft behind.
	await expect(box('New subtask')).toHaveValue('Half: New subtask');
	await expect(box('Write an update on this task')).toHaveValue('');
});

test('an answer that gets lost makes nothing twice, and a deleted task says so', async ({
	app
}) => {
	const main = app.getByRole('main');
	const { id } = await ask(app, 'POST', '/api/v1/tasks/', { title: 'Call Ann' });
	// Holds the paths whose first POST has been lost. Each path loses one answer, and later POSTs
	// to it go through.
	const lost = new Set<string>();
	await app.route(/\/(checklist|flow|tasks\/)$/, async (route) => {
		const { pathname } = new URL(route.request().url());
		if (route.request().method() !== 'POST' || lost.has(pathname)) return route.fallback();
		lost.add(pathname);
		// The backend does the work here, and only then is the answer dropped. The page sees a
		// network failure although the entry is already stored.
		await route.fetch();
		await route.abort();
	});
	await app.goto(`/tasks/${id}`);
	for (const name of ['New subtask', 'Write an update on this task']) {
		const box = main.getByLabel(name);
		await box.fill('Find her number');
		await box.press('Enter');
		await expect(main.getByText('Check your internet connection')).toBeVisible();
		await expect(box).toHaveValue('Find her number');
		await main.getByRole('button', { name: 'Dismiss' }).click();
		await box.press('Enter');
		await expect(box).toHaveValue('');
	}
	const { checklist_items, flow_items } = await ask(app, 'GET', `/api/v1/tasks/${id}/workflow`);
	// Each text reached the backend twice, once with its answer lost and once by the second Enter.
	// If the repeat were not recognised, this would read [2, 2].
	expect([checklist_items.length, flow_items.length]).toEqual([1, 1]);

	await ask(app, 'DELETE', `/api/v1/tasks/${id}`);
	await main.getByLabel('Priority').selectOption('High');
	await expect(main.getByText('This task does not exist')).toBeVisible();

	await app.goto('/tasks?create=true');
	const dialog = app.getByRole('dialog', { name: 'New task' });
	await dialog.getByLabel('Title').fill('Call Bo');
	const create = dialog.getByRole('button', { name: 'Create task' });
	await create.click();
	await expect(dialog.getByText('Check your internet connection')).toBeVisible();
	await create.click();
	await expect(dialog).toBeHidden();
	const tasks = await ask(app, 'GET', '/api/v1/tasks/');
	expect(tasks.filter(({ title }: { title: string }) => title === 'Call Bo')).toHaveLength(1);
});

test('what the assistant left is used, and a teammate reads who said what', async ({
	app,
	person,
	browser
}) => {
	const main = app.getByRole('main');
	const tasks = await ask(app, 'GET', '/api/v1/tasks/');
	const { id } = tasks.find(({ title }: { title: string }) => title.startsWith('Write the text'));
	await app.goto(`/tasks/${id}`);

	// A refused text stays in its editor
	await app.route('**/artifacts/*', (route) => route.fulfill({ status: 500 }), { times: 1 });
	await main.getByRole('button', { name: 'Edit', exact: true }).last().click();
	const artifact = main.getByLabel('Edit the text');
	// The old text is kept and only added to, so the rest of the plan stays as it was.
	const plan = await artifact.inputValue();
	await artifact.fill(`${plan}\n\nBy Friday`);
	await main.getByRole('button', { name: 'Save changes' }).click();
	await expect(main.getByText('Failed to save artifact changes')).toBeVisible();
	await expect(artifact).toHaveValue(/By Friday$/);
	// The refusal was good for one request, so the same click now reaches the backend.
	await main.getByRole('button', { name: 'Save changes' }).click();
	await expect(artifact).toBeHidden();
	await expect(main.getByText('By Friday')).toBeVisible();

	await main.getByRole('button', { name: '→ Make subtasks' }).click();
	await expect(main.getByLabel('Status of subtask Hand it over')).toBeVisible();
	await main.getByRole('button', { name: 'Expand to full view' }).click();
	await app.getByRole('dialog').getByRole('button', { name: 'Reject' }).click();
	await expect(main.getByText('Rejected', { exact: true })).toBeVisible();
	// Eight subtasks are shown in full. The ninth, added next, makes the list fold and puts itself
	// behind "Show all 9 subtasks".
	await expect(main.getByRole('button', { name: 'Show all 8 subtasks' })).toBeHidden();
	await main.getByRole('button', { name: 'Write down what is there' }).click();
	await expect(main.getByLabel(/^Status of subtask Write down what is there/)).toBeHidden();
	// `toBeHidden` also holds for something that does not exist yet, so it is this click that
	// waits for the ninth subtask.
	await main.getByRole('button', { name: 'Show all 9 subtasks' }).click();
	await expect(main.getByLabel(/^Status of subtask Write down what is there/)).toBeVisible();

	await main.getByRole('button', { name: 'Edit draft' }).click();
	await main.getByLabel('Edit the draft').fill('Shall we meet?');
	await main.getByRole('button', { name: 'Save edits' }).click();
	await expect(main.getByText('Status edited')).toBeVisible();

	await main.getByRole('button', { name: 'Nudge AI' }).click();
	await main.getByRole('button', { name: 'Ask AI' }).click();
	await expect(main.getByLabel('Ask AI about this task')).toHaveValue(/^Quick checkpoint/);

	await main.getByLabel('Share with').selectOption('Design');
	await expect(main.getByText('Saved', { exact: true })).toBeVisible();
	const [lena] = (person as TestPerson & { colleagues: TestPerson[] }).colleagues;
	await main.getByLabel('Assigned to').selectOption({ index: 1 });
	await expect(main.getByText('Saved', { exact: true })).toBeVisible();

	// `browser.newPage` opens a context of its own, so the teammate's sign-in does not replace the
	// one in `app`.
	const lenas = await browser.newPage();
	// Colleagues share the password of the test's person.
	await signIn(lenas, { ...lena!, password: person.password });
	await lenas.goto(`/tasks/${id}`);
	const note = lenas.getByRole('article').filter({ hasText: 'This is the mood' });
	await expect(note).toContainText('Tess Ting');
	await expect(note).not.toContainText('You');
	await note.getByRole('button', { name: 'Reply' }).click();
	await lenas.getByLabel('Reply to this update').fill('I like it');
	await lenas.getByLabel('Reply to this update').press('Enter');
	await expect(note).toContainText('1 reply');

	await lenas.getByRole('button', { name: 'Delete task' }).click();
	// The button in the dialog has the same name as the one that opened it, so the search is
	// limited to the dialog.
	await lenas.getByRole('dialog').getByRole('button', { name: 'Delete task' }).click();
	await expect(lenas).toHaveURL('/tasks');
});
