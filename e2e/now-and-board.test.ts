/*
 * Takes somebody through a working day on the "now" page and the board: deciding on cards, ending
 * the day, writing a report, and sharing and completing tasks. Cards are counted after each step,
 * since a refused request must leave the number as it was and a double click may take only one
 * card. Routes refuse or delay single requests, and reloads check that unsent text is kept. The
 * last test carries a failure over to another page and then past a logout.
 */
import { expect, test } from './test.ts';

test.describe('with twelve tasks', () => {
	test.use({ details: { tasks: 12, has_captured_before: false } });

	test('the day’s decisions only become fewer, until somebody adds to them', async ({ app }) => {
		const main = app.getByRole('main');
		const cards = main.getByRole('article');
		const error = main.getByRole('alert');
		await app.goto('/now');
		await expect(main.getByText('7 decisions. Then the day is yours.')).toBeVisible();
		await expect(cards).toHaveCount(7);

		await app.keyboard.press('j');
		// The order is noted before anything is completed, to be compared with what is left after
		// the reload.
		const titles = await cards.evaluateAll((all) => all.map((card) => card.ariaLabel));
		await expect(cards.nth(1).getByRole('button', { name: 'Complete' })).toBeVisible();
		// One refusal: the card must stay, and the same card is then completed with the keys.
		await app.route('**/toggle-completed', (route) => route.fulfill({ status: 500 }), { times: 1 });
		await cards.nth(1).getByRole('button', { name: 'Complete' }).click();
		await expect(error).toContainText('Completing the task failed');
		await expect(cards).toHaveCount(7);
		await cards.nth(1).getByLabel('Act on this card').press('Control+Enter');
		await expect(main.getByText('1 of 7')).toBeVisible();
		await expect(error).toBeHidden();
		// When the first click removes a card, the second may fall on the one that moves into its
		// place. The count may go from 1 to 2 only.
		await cards.first().getByRole('button', { name: 'Complete' }).dblclick();
		await expect(main.getByText('2 of 7')).toBeVisible();
		await app.reload();
		await expect(cards).toHaveCount(5);
		// The second card was completed first and then the first one, so the titles from the third
		// on remain, in the same order: 7 less 2 makes 5.
		expect(await cards.evaluateAll((all) => all.map((card) => card.ariaLabel))).toEqual(
			titles.slice(2)
		);

		const reason = cards.first().getByLabel('Act on this card');
		await cards.first().getByRole('button', { name: 'Archive' }).click();
		await expect(error).toContainText('Say why before filing it.');
		await cards.first().getByRole('button', { name: 'More actions' }).click();
		await main.getByRole('menuitem', { name: 'Blocked on someone…' }).click();
		// The menu entry has written the beginning of the sentence and left the cursor behind it,
		// so typing "legal" gives "blocked on legal".
		await app.keyboard.type('legal');
		await expect(main.getByText('→ Blocked on Legal.')).toBeVisible();
		await app.reload();
		await expect(reason).toHaveValue('blocked on legal');
		await cards.first().getByRole('button', { name: 'Archive' }).click();
		// The count has begun anew with the five cards left. Filing one lowers the total and
		// doesn't count as done, so it says 0 of 4, where a completed card gave 1 of 7.
		await expect(main.getByText('0 of 4')).toBeVisible();

		await expect(main.getByText(/^5 new since .* and 4 others\.$/)).toBeVisible();
		await main.getByRole('button', { name: 'Add to today' }).click();
		// Of the twelve tasks seven were shown at first and five were not. Those five join the
		// four cards that are left, which makes nine.
		await expect(cards).toHaveCount(9);

		// A task that is slow to open is what the keys complete once it is there, not the next card
		const slow = (await cards.first().getAttribute('aria-label'))!;
		// The answer for the first card is held until the second has become the current one. Only
		// in this order could the keys hit the wrong card.
		await app.route('**/workflow', async (route) => {
			await expect(cards.nth(1).getByRole('button', { name: 'Complete' })).toBeVisible();
			await route.continue();
		});
		await cards.first().getByRole('button', { name: 'Open task' }).click();
		await cards.nth(1).getByRole('button', { name: /^Open/ }).click();
		await expect(app.getByRole('dialog', { name: 'Task workspace' })).toContainText(slow);
		await app.keyboard.press('Control+Enter');
		await expect(cards).toHaveCount(8);
		// The number alone would also fit if the neighbour had gone, so the opened card is looked
		// for by its name.
		await expect(cards.and(main.getByRole('article', { name: slow }))).toHaveCount(0);

		// Eight cards are left, so this runs eight times, from 7 down to 0. Waiting for each count
		// keeps a press from coming before the last card has gone.
		for (let left = 7; left >= 0; left--) {
			await app.keyboard.press('Control+Enter');
			await expect(cards).toHaveCount(left);
		}
		// The nine are the four cards kept and the five added; what was done before them isn't
		// counted.
		await expect(main.getByRole('heading', { name: 'Zero. 9 decisions.' })).toBeVisible();
		await expect(main.getByText('Nothing left.')).toBeVisible();
	});
});

test('a day is ended, and a report filed', async ({ app }) => {
	const main = app.getByRole('main');
	// The route reads this at each request, so changing it is enough to break the log or mend it.
	let isDown = true;
	await app.route('**/api/v1/daily-log**', (route) =>
		isDown ? route.fulfill({ status: 500, json: { detail: 'No log' } }) : route.continue()
	);
	await app.goto('/now');
	await expect(main.getByText('Couldn’t read today’s log: No log')).toBeVisible();
	isDown = false;
	await main.getByRole('button', { name: 'Try again' }).click();
	await main.getByRole('button', { name: 'End workday' }).click();
	const hours = main.getByLabel('Hours worked');
	await hours.fill('25');
	await expect(main.getByText('A number between 0 and 24.')).toBeVisible();
	// A comma is accepted as the decimal sign. The field keeps it as typed, while the ended day
	// shows 7.5h.
	await hours.fill('7,5');
	await app.reload();
	await expect(hours).toHaveValue('7,5');
	isDown = true;
	await main.getByRole('button', { name: 'End it' }).click();
	await expect(main.getByRole('alert')).toHaveText('No log');
	isDown = false;
	// The refused attempt has left the hours in the field, so Enter can send them again without
	// new typing.
	await hours.press('Enter');
	await expect(main.getByText('7.5h')).toBeVisible();
	await expect(main.getByText('you ended the day')).toBeVisible();

	await main.getByRole('button', { name: 'Write a report' }).click();
	await main.getByRole('button', { name: 'Holm Coffee website' }).click();
	const draft = main.getByLabel(/^Draft: live/);
	await expect(draft).toHaveValue(/^Holm Coffee website · /);
	// Moves the cursor to the very end. The check after the reload wants the typed sentence to be
	// the last thing in the draft.
	await draft.press('Control+End');
	await app.keyboard.type('A long walk.');
	await app.reload();
	await expect(draft).toHaveValue(/A long walk\.$/);
	await main.getByRole('button', { name: 'File in the journal' }).click();
	await expect(
		main.getByText(/^filed in the Holm Coffee website journal as .* read back/)
	).toBeVisible();
	// Filing doesn't empty the draft; it stays until the report is closed.
	await expect(draft).toHaveValue(/A long walk\.$/);
	await main.getByRole('button', { name: 'Close' }).click();
	await main.getByRole('button', { name: 'How am I working?' }).click();
	await expect(main.getByText('One thing to try.')).toBeVisible();
});

test('a board is shared, and a task on it talked over and completed', async ({ app }) => {
	const main = app.getByRole('main');
	const drawer = app.getByRole('dialog', { name: 'Task workspace' });
	const title = 'Choose the typeface for the headlines';
	// An answer that isn't JSON, as a server in between might give. The page has to put its own
	// words in place of it.
	await app.route('**/projects/', (route) => route.fulfill({ status: 502, body: '<html>' }), {
		times: 1
	});
	await app.goto('/board');
	await expect(main.getByRole('alert')).toContainText('Quillora has a problem at the moment.');
	await main.getByRole('button', { name: 'Try again' }).click();
	await expect(app).toHaveTitle('Board · Holm Coffee website');
	await main.getByRole('button', { name: 'Share' }).click();
	// Options are counted from 0, so this takes the second one, whoever that is.
	await main.getByLabel('Person', { exact: true }).selectOption({ index: 1 });
	await main.getByLabel('Role').selectOption('Viewer');
	// The button that opened the form has the same name, so the last one is meant.
	await main.getByRole('button', { name: 'Share', exact: true }).last().click();
	await expect(main.getByText('viewer', { exact: true })).toBeVisible();

	await main.getByRole('button', { name: title }).click();
	await expect(drawer).toBeVisible();
	// The open task stands in the address, which lets the reload open the drawer again. Closing it
	// takes the number out.
	await expect(app).toHaveURL(/\?task=\d+$/);
	await app.reload();
	await expect(drawer.getByRole('heading', { name: title })).toBeVisible();

	const text = drawer.getByRole('textbox');
	await app.route('**/flow', (route) => route.fulfill({ status: 500 }), { times: 1 });
	await text.fill('The round one');
	await drawer.getByRole('button', { name: 'Decision' }).click();
	await drawer.getByRole('button', { name: 'Send' }).click();
	await expect(app.getByText('Saving the entry failed').last()).toBeVisible();
	await expect(text).toHaveValue('The round one');
	await app.reload();
	await expect(text).toHaveValue('The round one');
	await drawer.getByRole('button', { name: 'Send' }).click();
	// Only "Send" was pressed after the reload, so the kind of entry, a decision, has been kept
	// together with its text.
	await expect(drawer.getByRole('article')).toContainText(['You decision']);

	// The second click must not undo the first: the task has to turn up among those marked done.
	await drawer.getByRole('button', { name: 'Complete task' }).dblclick();
	await expect(drawer).toBeHidden();
	await expect(app).toHaveURL(/\/board$/);
	const landed = main.getByRole('region', { name: 'Landed this week' });
	await expect(landed.getByRole('listitem')).toContainText([title]);
	await expect(landed.getByText('Marked done')).toBeVisible();

	await main.getByLabel('Board').selectOption('Printed menus');
	await expect(main.getByText('Nothing live on this board')).toBeVisible();
	await app.reload();
	await expect(main.getByRole('heading', { name: 'Printed menus' })).toBeVisible();
});

test('whoever has left the page hears what wasn’t saved', async ({ app }) => {
	const main = app.getByRole('main');
	await app.goto('/now');
	const card = main.getByRole('article').first();
	const title = (await card.getAttribute('aria-label'))!;
	let refuse = () => {};
	// The request is kept open, and the way to refuse it is handed out, so the test can choose the
	// moment.
	await app.route(/tasks\/\d+$/, (route) => {
		refuse = () => void route.fulfill({ status: 500 });
	});
	await card.getByLabel('Act on this card').fill('not worth it');
	const filing = app.waitForRequest((request) => request.method() === 'PATCH');
	await card.getByRole('button', { name: 'Archive' }).click();
	// The request must be on its way before the page is left, or there would be nothing to fail
	// afterwards.
	await filing;
	await app.getByRole('link', { name: 'Board', exact: true }).first().click();
	await expect(app).toHaveTitle(/^Board/);
	refuse();
	// The card isn't in sight on the board, so the message has to say which one it is about.
	const failure = app.getByText(`“${title}”: Filing the card failed`);
	await expect(failure).toBeVisible();
	await app.goBack();
	// The reason wasn't accepted, so it is still in the field for another attempt.
	await expect(card.getByLabel('Act on this card')).toHaveValue('not worth it');
	// The next person is told nothing of it
	await app.getByRole('button', { name: 'Log out' }).click();
	await expect(app).toHaveURL('/login');
	await expect(failure).toBeHidden();
});
