/*
 * Follows the review of a transcript through several people and windows: an owner allows it, an
 * admin assigns it, a reviewer corrects it, and the owner ends it. Further tests let two windows
 * edit the same line, break the playback and delay answers for the queue. The helpers at the top
 * take the page as an argument because some tests handle two or three at once. Routes stand in for
 * lost or refused answers, and requests without one reach the backend.
 */
import type { Browser, Page } from '@playwright/test';
import { meetingNamed } from './meetings.ts';
import { addPerson, expect, signIn, test, type TestPerson } from './test.ts';

const address = '/admin/quality';
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name });
const row = (page: Page, text: string) =>
	page.locator('[data-segment-id]').filter({ hasText: text });
const editor = (page: Page) => page.locator('[data-quality-editor]');
/**
 * Without an audio element this compares undefined with false, so it answers false and doesn't
 * throw.
 */
const isPlaying = (page: Page) =>
	page.evaluate(() => document.querySelector('audio')?.paused === false);

async function pageOf(browser: Browser, person: TestPerson) {
	// A context of its own keeps this person's session apart from the others. The test that opens
	// it also closes it.
	const page = await (await browser.newContext()).newPage();
	await signIn(page, person);
	return page;
}

test('a meeting goes from its owner to a reviewer, and back', async ({
	app,
	person,
	request,
	browser
}) => {
	const { organizations } = person as TestPerson & { organizations: object[] };
	const add = (review_role: string, first_name: string) =>
		addPerson(request, { organizations, review_role, first_name, last_name: 'Holt' });
	const admin = await pageOf(browser, await add('admin', 'Ada'));
	const reviewer = await pageOf(browser, await add('reviewer', 'Rae'));

	const meeting = `/meeting/${await meetingNamed(request, person, 'Recorded call')}`;
	await app.goto(meeting);
	await app.getByRole('button', { name: 'settings' }).click();
	const permission = app.getByLabel('Allow human transcription quality review');
	// Has to be registered before the click, since Playwright dismisses a dialog that nobody
	// listens for.
	app.once('dialog', (question) => question.accept());
	await permission.click();
	await expect(app.getByText('Human quality review allowed')).toBeVisible();

	// Only the first assignment fails; the same choice goes through the second time.
	await admin.route('**/assignments', (route) => route.fulfill({ status: 500 }), { times: 1 });
	await admin.goto(address);
	const choice = admin.getByLabel('Assign reviewer');
	await choice.selectOption('Rae Holt (0)');
	await expect(admin.getByRole('alert')).toHaveText('Internal Server Error');
	// The select has to be empty again: for somebody who picks the same reviewer once more, one
	// that kept its value would report no change.
	await expect(choice).toHaveValue('');
	await choice.selectOption('Rae Holt (0)');
	await expect(choice).toHaveCount(0);
	await expect(button(admin, /Recorded call/)).toContainText('Rae Holt');

	await reviewer.goto(meeting);
	// The assignment opens the review only, not the meeting's own page.
	await expect(reviewer.getByText('Oops!')).toBeVisible();
	await reviewer.goto(address);
	await button(reviewer, /Recorded call/).click();

	// By keyboard alone from here
	await expect(button(reviewer, 'Play (Space)')).toBeEnabled();
	await reviewer.keyboard.press('Space');
	await expect(button(reviewer, 'Pause (Space)')).toBeVisible();
	await reviewer.keyboard.press('ArrowDown');
	await reviewer.keyboard.press('e');
	await expect(editor(reviewer)).toBeFocused();
	await reviewer.keyboard.press('Control+a');
	// The text holds three spaces. If they reached the shortcut for playback, an odd number of
	// turns would leave the sound paused, which the check of `isPlaying` below would notice.
	await reviewer.keyboard.type('Just the old ones.');
	await reviewer.keyboard.press('Meta+Enter');
	await expect(reviewer.getByText('Correction saved')).toBeVisible();
	await expect(button(reviewer, /Recorded call/)).toContainText('In review');
	// Saving with the keyboard also moves on, so another line is the current one now.
	await expect(row(reviewer, 'A heavier one, please.')).toHaveAttribute('aria-current', 'true');
	expect(await isPlaying(reviewer)).toBe(true);

	await button(reviewer, 'Compare with the original').click();
	await expect(reviewer.getByRole('deletion')).toContainText('I have the old ones in front of me.');

	await permission.click();
	await expect(app.getByText('Human quality review disabled')).toBeVisible();
	// The reviewer's window still lets an editor open after the permission is gone. The refused
	// save then has to take both the recording and the transcript off the page.
	await reviewer.keyboard.press('e');
	await reviewer.keyboard.type('Too late');
	await reviewer.keyboard.press('Meta+Enter');
	await expect(reviewer.getByText('Review access ended.')).toBeVisible();
	await expect(reviewer.locator('audio, [data-segment-id]')).toHaveCount(0);
	await Promise.all([admin, reviewer].map((page) => page.context().close()));
});

test.describe('an admin’s own queue', () => {
	test.use({ details: { review_role: 'admin' } });

	test('two windows correct the same line, and no word gets lost', async ({ app, context }) => {
		// A page of the same context shares its session, so this is one admin with two windows.
		const other = await context.newPage();
		// Both editors are opened before either is saved, so the second save starts from a draft
		// that has changed in the meantime.
		for (const page of [app, other]) {
			// Behind another window it draws once a second
			await page.bringToFront();
			await page.goto(address);
			await button(page, /Budget until spring/).click();
			await row(page, 'Three things').click();
			await page.keyboard.press('e');
			await editor(page).fill(page === app ? 'Three topics.' : 'Four topics.');
		}
		await button(app, 'Save changes to this segment').click();
		await expect(row(app, 'Three topics.')).toBeVisible();
		await button(other, 'Save changes to this segment').click();
		await expect(other.getByText('The review changed elsewhere.')).toBeVisible();
		await expect(editor(other)).toHaveValue('Four topics.');

		// Neither a reload nor a turn to another row takes them
		await other.reload();
		await button(other, /Budget until spring/).click();
		// The reopened meeting still has its open correction, and that blocks submitting until it
		// is saved or cancelled.
		await button(other, 'Submit this review').click();
		await expect(other.getByRole('alert')).toHaveText('Save or cancel your open correction first.');
		await expect(editor(other)).toHaveValue('Four topics.');
		await other.getByLabel('Search assigned meetings').press('Escape');
		await expect(editor(other)).toHaveCount(0);
		// Takes the focus out of the search field, where the key would be typed as a letter.
		// Escape had closed the editor, yet its words are back when it opens again.
		await other.locator('h1').click();
		await other.keyboard.press('E');
		await expect(editor(other)).toHaveValue('Four topics.');

		// The answer gets lost, and so does the look at what came of it
		await other.route('**/draft/operations', async (route) => {
			// The backend carries out the save, while the page sees nothing but a broken
			// connection.
			await route.fetch();
			await route.abort();
		});
		await other.route(/quality-reviews\/\d+$/, (route) => route.abort(), { times: 1 });
		await button(other, 'Save changes to this segment').click();
		await expect(other.getByRole('alert')).toBeVisible();
		// The route above is still in force, so no answer to a save gets through this time either.
		// The row can only appear because the page looks at the review again, which is no longer
		// aborted after its one time.
		await button(other, 'Save changes to this segment').click();
		await expect(row(other, 'Four topics.')).toBeVisible();
		await other.unroute('**/draft/operations');

		// Inserting comes before removing, as the button for it belongs to the row that is removed
		// afterwards.
		await row(other, 'Who looks after').getByLabel('Insert omitted speech').click();
		await other.getByPlaceholder('Enter exactly what was said').fill('Not me.');
		await button(other, 'Save the inserted speech').click();
		await expect(row(other, 'Not me.')).toBeVisible();
		await row(other, 'Who looks after').getByLabel('Remove this segment').click();
		await button(other, 'Remove segment').click();
		await expect(row(other, 'Who looks after')).toHaveCount(0);
		await button(other, 'Submit this review').click();
		await other.getByRole('dialog').getByRole('button', { name: 'Submit review' }).click();
		await expect(other.getByText('Submitted for approval')).toBeVisible();
		await expect(button(other, /Budget until spring/)).toContainText('Awaiting approval');
		// Once submitted, the review can be read but no longer edited.
		await expect(other.getByLabel('Edit this segment')).toHaveCount(0);
	});

	test('a recording that breaks is asked for once more, and then by hand', async ({ app }) => {
		let requests = 0;
		await app.route('**/media/recordings/**', (route) => {
			requests++;
			return route.fulfill({ status: 403 });
		});
		await app.goto(address);
		await button(app, /Budget until spring/).click();
		await expect(app.getByRole('alert')).toContainText('Playback authorization could not');
		// One request for the first try and one made without being asked; after that the page
		// waits for "Try again".
		expect(requests).toBe(2);
		await app.unroute('**/media/recordings/**');
		// Chosen while there is no recording to play, the speed must still apply to the one that
		// loads later.
		await app.getByLabel('Playback speed').selectOption('1.5×');
		await button(app, 'Try again').click();
		await button(app, 'Play (Space)').click();
		await expect.poll(() => isPlaying(app)).toBe(true);
		expect(
			await app.locator('audio').evaluate((audio: HTMLAudioElement) => audio.playbackRate)
		).toBe(1.5);

		// Another meeting that can't be opened leaves this one as it is; the next one is a playlist
		await app.route(/quality-reviews\/\d+$/, (route) => route.fulfill({ status: 403 }), {
			times: 1
		});
		await button(app, /Draft review/).click();
		await expect(app.getByRole('alert')).toContainText('Forbidden');
		expect(await isPlaying(app)).toBe(true);
		// The refusal held for one request, so the same click now opens the meeting.
		await button(app, /Draft review/).click();
		await expect(app.getByRole('heading', { name: 'Draft review' })).toBeVisible();
		// Finding "Play" and not "Pause" means that the new meeting doesn't start by itself.
		await button(app, 'Play (Space)').click();
		await expect.poll(() => isPlaying(app)).toBe(true);
	});
});

test('the queue says only what it knows', async ({ app }) => {
	const session = '**/quality-reviews/session';
	await app.goto(address);
	// This person has no review role, so the first answer is the backend's own; the later ones are
	// supplied by routes.
	await expect(app.getByText('You do not have access to quality review')).toBeVisible();
	await app.route(session, (route) => route.fulfill({ status: 404 }), { times: 1 });
	await app.reload();
	await expect(app.getByText('not available on the connected backend yet')).toBeVisible();
	await app.route(session, (route) => route.fulfill({ json: { role: 'reviewer' } }));
	await app.route('**/queue*', (route) => route.abort(), { times: 1 });
	await button(app, 'Try again').click();
	await expect(app.getByRole('alert')).toContainText("Can't reach Quillora");
	// A queue that could not be fetched must not be passed off as an empty one.
	await expect(app.getByText('Nothing is assigned to you right now.')).toHaveCount(0);
	// The index becomes the id: 0 for "Early talk" and 1 for "Late talk".
	const items = ['Early talk', 'Late talk'].map((title, meeting_id) => ({ title, meeting_id }));
	await app.route('**/queue*', async (route) => {
		const isFiltered = route.request().url().endsWith('?status=assigned');
		// The answer for the first filter comes after that for the second
		if (isFiltered) await app.waitForTimeout(700);
		// "Ready" asks for `status=assigned` and gets "Early talk" alone, while the other filter
		// gets both. "Late talk" therefore tells which of the two answers the page is showing.
		await route.fulfill({ json: { items: isFiltered ? items.slice(0, 1) : items } });
	});
	const filter = app.getByLabel('Filter the queue by status');
	await filter.selectOption('Ready');
	// Set up while the first answer is held for 700 ms, so its arrival can't be missed.
	const late = app.waitForResponse('**/queue?status=assigned');
	await filter.selectOption('In review');
	await expect(app.getByText('Late talk')).toBeVisible();
	await late;
	// By now the outdated answer has arrived. Had it replaced the list, "Late talk" would be
	// missing. The search also ignores case and the spaces around the word.
	await app.getByLabel('Search assigned meetings').fill('  TALK ');
	await expect(app.getByText('Late talk')).toBeVisible();
	await app.getByLabel('Search assigned meetings').fill('lunch');
	await expect(app.getByText('No assigned meeting matches that search.')).toBeVisible();
});
