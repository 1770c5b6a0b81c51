/*
 * Checks how meetings are found again, on the timeline and in folders. Several tests put a route
 * between page and server to hold an answer back, to refuse it or to spoil it, and then look at
 * what the page makes of that. The timeline tests rest on pages of 20 meetings and on what stands
 * in the address, and the first group runs with 60 meetings so that there is something to scroll
 * through.
 */
import { expect, test } from './test.ts';

test.describe('with many meetings', () => {
	test.use({ details: { meetings: 60 } });

	test('whoever comes back from a meeting finds the timeline as they left it', async ({ app }) => {
		const box = app.getByRole('region', { name: 'Meetings' });
		const place = () => box.evaluate(({ scrollTop }) => scrollTop);
		// The function runs in the browser and can't see the test's variables, so the wanted
		// position is handed over as an argument.
		const scrollTo = (top: number) => box.evaluate((list, to) => (list.scrollTop = to), top);
		await app.goto('/meetings');
		await expect(app).toHaveURL('/meetings/timeline');
		// Each page of the list must have arrived before the next scroll asks for more. The
		// browser cuts 1e6 down to the lowest position there is, and after 60 there is nothing
		// left to ask for.
		for (const count of [20, 40, 60]) {
			await expect(app.getByText(`${count} in view`)).toBeVisible();
			if (count < 60) await scrollTo(1e6);
		}
		await scrollTo(3000);
		const card = box.getByRole('link', { name: 'Open Weekly round 2 (37)' });
		// A click would scroll the card into view by itself, after the position had been measured.
		// Scrolling first makes the measured position the one that is really left.
		await card.scrollIntoViewIfNeeded();
		const left = await place();
		// A list that had stayed near its top would pass the comparisons below without having been
		// put back.
		expect(left).toBeGreaterThan(2000);
		await card.click();
		await expect(app.getByRole('heading', { name: 'Weekly round 2 (37)', level: 1 })).toBeVisible();

		// Requests for the timeline wait for this promise. What is seen after going back therefore
		// comes from what the page has kept, not from a new answer.
		const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
		await app.route('**/meetings/timeline?*', async (route) => {
			await answered;
			await route.continue();
		});
		await app.goBack();
		await expect(card).toBeInViewport();
		expect(await place()).toBe(left);
		// Listening begins before the requests are let go, so the answer can't slip by. The cursor
		// in the pattern leaves out a request that has none.
		const checked = app.waitForResponse(/timeline\?.*cursor=/);
		answer();
		await checked;
		await expect(app.getByText('60 in view')).toBeVisible();
		// Measured a second time, because putting fresh answers in place of the kept list could
		// move it.
		expect(await place()).toBe(left);
	});

	test('what is looked for stands in the address, and what was read is no longer new', async ({
		app
	}) => {
		await app.goto('/meetings/timeline');
		await expect(app.getByText('5 unread')).toBeVisible();
		await app.getByLabel('Unread only').check();
		await expect(app).toHaveURL('/meetings/timeline?unread=true');
		await expect(app.getByText('End of timeline · 5 meetings in all.')).toBeVisible();

		const read = app.getByRole('button', { name: 'Mark Paper samples with Weber Print as read' });
		// Only the first request is refused; the second press of the same button reaches the
		// server.
		await app.route('**/mark-read', (route) => route.fulfill({ status: 500 }), { times: 1 });
		const refused = app.waitForResponse('**/mark-read');
		await read.click();
		// Without this wait "5 unread" would be found before the refusal had come, and would prove
		// nothing.
		await refused;
		await expect(app.getByText('5 unread')).toBeVisible();
		await read.click();
		await expect(app.getByText('4 unread')).toBeVisible();
		await expect(read).toBeHidden();
		// The pressed button is gone by now. The focus it had must land inside the same card, so
		// that somebody at a keyboard keeps their place.
		await expect(
			app
				.getByRole('article')
				.filter({ hasText: 'Paper samples with Weber Print' })
				.locator(':focus')
		).toHaveCount(1);

		await app.getByRole('searchbox', { name: 'Search meetings' }).fill('weber');
		await expect(app).toHaveURL('/meetings/timeline?search=weber&unread=true');
		await expect(app.getByText('No meetings match these filters')).toBeVisible();
		await app.getByLabel('Unread only').uncheck();
		await app.getByTitle('Filter by client: weber print').first().click();
		// The whole address is compared, so the order counts too: client, then search, then
		// unread. A filter that is off leaves no trace in it, as with "unread" here.
		await expect(app).toHaveURL('/meetings/timeline?client=weber+print&search=weber');
		await app.reload();
		await expect(app.getByRole('searchbox', { name: 'Search meetings' })).toHaveValue('weber');
		await app.getByRole('button', { name: 'Remove the client filter for weber print' }).click();
		await expect(app).toHaveURL('/meetings/timeline?search=weber');
		await app.getByRole('button', { name: 'Clear' }).click();
		await expect(app).toHaveURL('/meetings/timeline');
		await expect(app.getByRole('main').locator(':focus')).toHaveCount(1);
		await expect(app.getByText('20 in view')).toBeVisible();

		// Whoever is at the end before a kept list has been checked can't scroll on to ask for more
		await app.getByRole('link', { name: 'Folders' }).click();
		const { promise: answered, resolve: answer } = Promise.withResolvers<void>();
		await app.route('**/meetings/timeline?*', async (route) => {
			await answered;
			await route.continue();
		});
		await app.getByRole('link', { name: 'Timeline' }).click();
		await app
			.getByRole('region', { name: 'Meetings' })
			.evaluate((list) => (list.scrollTop = list.scrollHeight));
		// Nothing visible tells that the scroll has been noticed, so a short fixed wait gives the
		// page time for it while the answers are still held.
		await app.waitForTimeout(200);
		answer();
		// A second page of 20 has come although nobody scrolled again after the first was checked.
		await expect(app.getByText('40 in view')).toBeVisible();
	});
});

test('a meeting is found in its folder', async ({ app }) => {
	await app.goto('/meetings/timeline');
	await app.getByRole('link', { name: 'Folders' }).click();
	const folders = app.getByRole('navigation', { name: 'Folders', exact: true });
	// A name given as a text matches a part of the button's name, so whatever else the button says
	// doesn't matter.
	const choose = (name: string) => folders.getByRole('button', { name }).click();
	const meeting = (name: string) => app.getByRole('link', { name: `Open ${name}` });
	await choose('Clients');
	await choose('Planning');
	await expect(meeting('Budget until spring')).toBeVisible();
	await choose('Weber Print');
	await expect(meeting('Getting to know Weber Print')).toBeVisible();
	await expect(meeting('Budget until spring')).toBeHidden();
	// Choosing one client's folder narrows the meetings but leaves its neighbours in the tree to
	// be chosen.
	await expect(folders.getByRole('button', { name: 'Workshops' })).toBeVisible();

	await choose('Team rounds');
	// The folder holds nine meetings and shows eight until the rest are asked for.
	await expect(meeting('Weekly round')).toHaveCount(8);
	await app.getByRole('button', { name: 'Show all 9 meetings' }).click();
	await expect(meeting('Weekly round')).toHaveCount(9);

	await app.getByRole('button', { name: 'Team', exact: true }).click();
	await app.getByLabel('Team', { exact: true }).selectOption('Client work');
	// The test doesn't know the team's number, so it accepts any digits, but nothing after them.
	await expect(app).toHaveURL(/\?team=\d+$/);
	await expect(folders.getByRole('button', { name: 'Client work Meetings' })).toBeVisible();
});

test('an odd record and a silent folder leave the others alone', async ({ app }) => {
	await app.route('**/meetings/timeline?*', async (route) => {
		const answer = await route.fetch();
		const page = await answer.json();
		// The odd entries go in front of the real ones: nothing at all, an object without fields,
		// and one with numbers where texts belong. A page that stumbled over them would not get as
		// far as "Paper samples".
		page.meetings.unshift(null, {}, { id: 7_000_001, name: 5, date: 5, tags: { client: 'acme' } });
		await route.fulfill({ json: page });
	});
	await app.route('**/meetings/?folder_id=*', async (route) => {
		const answer = await route.fetch();
		// A route that is neither answered nor continued leaves its request open. The folder with
		// the weekly rounds so keeps loading, while the others get their real answer.
		if (!(await answer.text()).includes('Weekly round')) await route.fulfill({ response: answer });
	});
	await app.goto('/meetings/timeline');
	await expect(app.getByRole('link', { name: 'Open Paper samples' })).toBeVisible();
	await app.getByRole('link', { name: 'Folders' }).click();
	const folders = app.getByRole('navigation', { name: 'Folders', exact: true });
	await folders.getByRole('button', { name: 'Team rounds' }).click();
	await expect(app.getByLabel('Loading meetings')).toBeVisible();
	await folders.getByRole('button', { name: 'Clients' }).click();
	await folders.getByRole('button', { name: 'Weber Print' }).click();
	await expect(app.getByRole('link', { name: 'Open Getting to know' })).toBeVisible();
});
