/*
 * Feeds malformed API answers to the app and checks that the visited pages still show what they
 * should. `odd` rewrites a JSON value from the top down, `walk` puts it between the app and the
 * API and goes from page to page, and the tests supply pairs of address and text. Page errors are
 * collected over a whole walk, so a page passes only if its text shows exactly once and nothing
 * has thrown on the pages before it either.
 */
import type { Page } from '@playwright/test';
import { expect, headersOf, test } from './test.ts';

/**
 * As on a bad day: every list holds a gap and everything twice, its first record also in a newer
 * state and without its id, and who spoke is a bare number.
 */
function odd(value: unknown): unknown {
	if (Array.isArray(value)) {
		const [first] = value;
		// Only a first entry with a truthy id gets the three variants. `[{ id: 5 }]` grows to six
		// entries: null, the record twice, then revision 2, no id, and no id with revision 2. An
		// empty list becomes `[null]`, and a list of strings just gains the null and the repeats.
		const others = first?.id
			? [
					{ ...first, revision: 2 },
					{ ...first, id: null },
					{ ...first, id: null, revision: 2 }
				]
			: [];
		// Mapping comes after copying, so lists nested in the copies are made odd as well.
		return [null, ...value, ...value, ...others].map(odd);
	}
	if (!value || typeof value !== 'object') return value;
	// The two names turn into 7 whatever they held, even an object or null, and what was inside
	// them is not visited.
	return Object.fromEntries(
		Object.entries(value).map(([name, said]) => [
			name,
			name === 'speaker' || name === 'username' ? 7 : odd(said)
		])
	);
}

/** Walks over pages, each with what only one record of it says. */
async function walk(app: Page, pages: [address: string, text: string][]) {
	const failures: Error[] = [];
	// Listening starts before the first page is opened, so errors while the app starts count too.
	app.on('pageerror', (failure) => failures.push(failure));
	await app.route('**/api/v1/**', async (route) => {
		const answer = await route.fetch();
		// Refused answers and media go through as they are: reading those as JSON could throw
		// inside the handler.
		const isJson = answer.ok() && answer.headers()['content-type']?.includes('json');
		await route.fulfill({
			response: answer,
			...(isJson && { json: odd(await answer.json()) })
		});
	});
	await app.goto('/help');
	for (const [address, text] of pages)
		await test.step(address, async () => {
			// Clicking a link within the page leaves the move to the app's own router, where
			// `goto` would load the document afresh.
			await app.getByRole('main').evaluate((main, href) => {
				const link = Object.assign(document.createElement('a'), { href });
				main.append(link);
				link.click();
			}, address);
			// A list that draws both copies of a record would give 2 here, and one that gives up
			// at the null entry 0.
			await expect(app.getByRole('main').getByText(text)).toHaveCount(1);
			expect(failures).toEqual([]);
		});
	// Handlers may still be waiting for an answer at this point, and their late errors must not
	// fail the test.
	await app.unrouteAll({ behavior: 'ignoreErrors' });
}

test('odd records take no page of the day away', ({ app }) =>
	walk(app, [
		['/', 'The invoice was to go out last week.'],
		['/daily-loop', 'Send the invoice for the spring menu'],
		['/now', 'Has the photographer answered?'],
		['/board', 'Choose the typeface for the headlines'],
		['/tasks', 'Added 16 days ago, no deadline'],
		['/signals', 'You wrote that the offer is in.'],
		['/capture', 'Send Maria the revised scope before the call tomorrow'],
		['/checkin', 'Ask someone'],
		['/flow', 'Book the train to Aarhus for the client visit'],
		['/assistant', 'Ideas for the workshop']
	]));

test('odd records take no page that looks back away', ({ app }) =>
	walk(app, [
		['/search?q=offer', 'First talk about the website'],
		['/analytics', 'Open the site with the menu page'],
		['/insights/action-log', '2 linked, 2 merged'],
		['/insights/cleanup', '74% · medium confidence'],
		['/insights/decisions', 'Risk: medium'],
		['/recipes', 'Offers before the summer used the prices of last year.'],
		['/workflow-insights', 'Recurring interval-based tasks'],
		['/settings', 'Re-enable the rule "quiet-fridays"']
	]));

test('odd records take no shared page away', async ({ app, person }) => {
	// Page routes don't touch `app.request`, so the ids below come from unaltered answers.
	const headers = await headersOf(app.request, person);
	/** The address of a record with that name, or of the first */
	const at = async (list: string, page: string, name = '', rest = '') => {
		const answer = await (await app.request.get(`/api/v1/${list}`, { headers })).json();
		// Some lists arrive as a bare array, others under their own name in an object.
		const records: Record<string, string>[] = Array.isArray(answer) ? answer : answer[list];
		// Every string includes the empty one, so without a name the first record matches. A name
		// that nothing matches throws at `record.id`.
		const record = records.find((one) => (one.name ?? one.title)!.includes(name))!;
		return `/${page}/${record.id}${rest}`;
	};
	// The addresses are awaited while this array is built, which is before `walk` opens anything.
	await walk(app, [
		['/meetings/timeline', 'Open Weekly round 9'],
		[await at('meetings', 'meeting', 'Recorded call'), 'We go with the heavier paper then.'],
		['/contracts', 'Contractor / Handyman'],
		[
			await at('contracts', 'contracts', 'Printed menus', '/editor'),
			'Delivery before the opening on the fifteenth'
		],
		['/documents', 'Left at five, cooked, and read forty pages. More of that.'],
		['/contacts', 'maja@holmcoffee.test'],
		['/projects', 'Two days, one tent, and far too few napkins.'],
		[await at('projects', 'projects', 'Holm'), 'Collect the opening hours'],
		[await at('projects', 'projects', 'Holm', '/settings'), 'Everyone in Design can see'],
		['/teams', 'Everything that people see, from the first sketch on.'],
		[await at('teams', 'team', 'Design'), `omar-${person.username.slice(5)}@`],
		[await at('tasks', 'tasks', 'Send the invoice'), 'Team & AI conversation']
	]);
});

test.describe('for operators', () => {
	test.use({ details: { is_superuser: true, review_role: 'admin' } });

	test('odd records take no admin page away', ({ app }) =>
		walk(app, [
			['/admin/ai-config', 'Providers (priority order)'],
			['/admin/ai-logs', 'Nothing selected'],
			['/admin/feedback', 'Could the board remember which columns I folded?'],
			['/admin/live-ops', 'Online users'],
			['/admin/quality', 'Tess Ting (3)']
		]));
});
