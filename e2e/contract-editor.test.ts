/*
 * Plays through the contract editor: writing and saving, proposals of the assistant, export to
 * PDF, and drafting from a meeting. The helpers at the top find a contract's address through the
 * API and then work the page as a person would, by labels and button names. Most tests open one of
 * two known contracts, MENUS or ADVICE, change it, and check the text on screen after a reload, a
 * failure or a decision. Routes are used to block saving, to lose an answer or to hold one back
 * until the page has reached a certain state. Since `write` and `ask` return before anything is
 * saved or answered, an expectation has to follow wherever the next step depends on the result.
 */
import type { APIRequestContext, Locator, Page } from '@playwright/test';
import { readFile } from 'node:fs/promises';
import { extractText } from 'unpdf';
import type { Contract } from '../src/lib/documents/contract.ts';
import { meetingNamed } from './meetings.ts';
import { expect, headersOf, test, type TestPerson } from './test.ts';

/** The address of the person's contract of that name */
async function editorOf(request: APIRequestContext, person: TestPerson, title: string) {
	const headers = await headersOf(request, person);
	const answer = await request.get('/api/v1/contracts/', { headers });
	const { contracts } = (await answer.json()) as { contracts: Contract[] };
	// The `!` only quiets the compiler. If no contract has this title, the test ends here with a
	// TypeError.
	return `/contracts/${contracts.find((contract) => contract.title === title)!.id}/editor`;
}

const MENUS = 'Printed menus for Holm Coffee';
const ADVICE = 'Advice on the opening week';

const text = (page: Page) => page.getByRole('textbox', { name: 'Contract text' });
/**
 * Names match in part unless `exact` is set: “Save” would also find “Approve & Save”.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
/**
 * Dialogs can lie on top of each other, as a confirmation over a diff does. The last one in the
 * page is taken.
 */
const inDialog = (page: Page, name: string) =>
	page.getByRole('dialog').last().getByRole('button', { name, exact: true }).click();

/** Writes a new last line. */
async function write(page: Page, words: string) {
	// The click gives the text the focus but puts the cursor wherever it lands, so Control+End has
	// to follow before the new line.
	await text(page).click();
	await page.keyboard.press('Control+End');
	await page.keyboard.press('Enter');
	await page.keyboard.type(words);
}

async function ask(page: Page, question: string) {
	await page.getByLabel('Message', { exact: true }).fill(question);
	await page.keyboard.press('Enter');
}

test('what is written is safe, whether somebody leaves, reloads or has no network', async ({
	app,
	person,
	request
}) => {
	await app.goto('/contracts');
	await app.goto(await editorOf(request, person, MENUS));
	await write(app, 'Cakes are extra.');
	// Leaves right after the last key, with no wait for a save. The words have to be there on
	// return all the same.
	await app.getByRole('link', { name: 'Back' }).click();
	await expect(app).toHaveURL('/contracts');
	await app.goBack();
	await expect(text(app)).toContainText('Cakes are extra.');

	// Saving a version is a POST; other requests to the same address go on, so the versions can
	// still be read.
	await app.route('**/versions', (route) =>
		route.request().method() === 'POST' ? route.abort() : route.fallback()
	);
	await write(app, 'So is tea.');
	await expect(app.getByRole('alert')).toContainText(
		'Auto-save failed. Your changes are still only in this browser.'
	);
	// Nothing but the saving is blocked, so the export fails because it depends on a save.
	await press(app, 'PDF');
	await expect(app.getByRole('alert')).toContainText('Could not export the PDF.');
	// The route is still blocking, so “So is tea.” can't come from the backend. It has to come
	// from the browser's own copy.
	await app.reload();
	await expect(text(app)).toContainText('So is tea.');
	await app.unroute('**/versions');
	await write(app, 'And milk.');
	await press(app, 'Save');
	const note = app.getByLabel('What changed? (optional)');
	await note.fill('Extras');
	// The reload comes while the question for a note is open. Both the question and the
	// half-finished answer have to return.
	await app.reload();
	await expect(note).toHaveValue('Extras');
	await note.press('Enter');
	// The number is left open, since it depends on how many versions were saved before.
	await expect(app.getByText(/^Saved v\d+$/)).toBeVisible();
	await press(app, 'History');
	await expect(app.getByRole('dialog')).toContainText('Extras');
	await app.keyboard.press('Escape');

	// An emptied contract is never saved
	await text(app).click();
	await app.keyboard.press('Control+A');
	await app.keyboard.press('Delete');
	await expect(text(app)).toHaveText('');
	await app.getByRole('link', { name: 'Back' }).click();
	await expect(app).toHaveURL('/contracts');
	await app.goBack();
	// The text was emptied on screen and then left. What comes back is the last text that had
	// words in it.
	await expect(text(app)).toContainText('And milk.');
});

test('the assistant proposes, a person decides, and every version can be had back', async ({
	app,
	person,
	request
}) => {
	await app.goto(await editorOf(request, person, MENUS));
	await write(app, 'Cakes are extra.');
	await ask(app, 'replace 30 days with 14 days');
	await expect(app.getByText('+1 additions')).toBeVisible();
	// A proposal changes nothing by itself: the new wording is shown for approval while the
	// contract still says 30 days.
	await expect(text(app)).toContainText('30 days');

	await press(app, 'Open full diff');
	await inDialog(app, 'Approve and save');
	// The same name is pressed a second time, now in the confirmation that the first press has
	// laid over the diff.
	await inDialog(app, 'Approve and save');
	await expect(app.getByText('Changes approved and saved as a new version.')).toBeVisible();
	await expect(text(app)).toContainText('14 days');
	// Approving must not cost the line that was typed before the question was asked.
	await expect(text(app)).toContainText('Cakes are extra.');
	await expect(app.getByRole('button', { name: 'Approve & Save' })).toBeHidden();

	await press(app, 'History');
	await app.getByLabel('Version A').selectOption('v1');
	await app.getByLabel('Version B').selectOption('v3');
	await inDialog(app, 'Compare versions');
	// The comparison runs from A to B. The line about cakes is missing in v1 and present in v3, so
	// it carries a plus; with the two swapped it would count as removed.
	await expect(app.getByRole('dialog', { name: 'v1 → v3' })).toContainText('+ Cakes are extra.');
	await app.keyboard.press('Escape');
	await press(app, 'Restore v1');
	await inDialog(app, 'Restore version');
	// Restoring adds a version on top and doesn't cut off the later ones. Afterwards both changes
	// are gone from the text: 30 days are back and the cakes are not there.
	await expect(app.getByText('Version 1 restored as the newest version.')).toBeVisible();
	await app.keyboard.press('Escape');
	await expect(text(app)).toContainText('30 days');
	await expect(text(app)).not.toContainText('Cakes');

	await ask(app, 'delete the payment clause');
	await expect(app.getByRole('button', { name: 'Approve & Save' })).toBeVisible();
	// Written while the proposal is still open. Rejecting goes back to the text before the
	// proposal, so this line goes too.
	await write(app, 'Gone in a moment');
	await press(app, 'Reject');
	await inDialog(app, 'Reject and revert');
	await expect(app.getByText('Changes rejected and reverted.')).toBeVisible();
	await expect(text(app)).toContainText('30 days');
	await expect(text(app)).not.toContainText('Gone');

	await press(app, 'Clear');
	await inDialog(app, 'Clear history');
	await expect(app.getByText('Chat history cleared.')).toBeVisible();
	await expect(app.getByRole('log').getByRole('listitem')).toHaveCount(0);
});

test('a lost answer takes nothing away, and a proposal can’t bring anything along', async ({
	app,
	person,
	request
}) => {
	await app.goto(await editorOf(request, person, ADVICE));
	// The value is written at once, and nobody hears of it
	let noted = 0;
	await app.route('**/chat', async (route) => {
		// The backend handles the message in full and its id is kept for the made-up answer
		// further down. Only then does the page see the request fail.
		noted = (await (await route.fetch()).json()).message_id;
		await route.abort();
	});
	await ask(app, 'client name is Acme');
	await expect(text(app)).toContainText('between Acme and');
	// The message did arrive, so the field is empty and the question appears once. When the
	// backend refuses with a 500 below, the words stay in the field to be sent again.
	await expect(app.getByLabel('Message', { exact: true })).toHaveValue('');
	await expect(app.getByText('client name is Acme')).toHaveCount(1);

	await app.unroute('**/chat');
	await app.route('**/chat', (route) => route.fulfill({ status: 500 }));
	await ask(app, 'price is 500');
	await expect(app.getByRole('alert')).toContainText('Could not send that message. Try again.');
	await expect(app.getByLabel('Message', { exact: true })).toHaveValue('price is 500');

	await app.unroute('**/chat');
	await app.route('**/chat', (route) =>
		route.fulfill({
			json: {
				// Known already
				message_id: noted,
				ai_response: 'Here you are',
				diff_preview: {
					diff_html:
						'<ins class="fixed inset-0" id="x" style="color:red" data-a="1" onclick="alert(1)">new</ins><img src="/favicon.png"><script>alert(1)</script><form><button>Pay</button></form>'
				}
			}
		})
	);
	// The refused “price is 500” is still in the field and has the focus, so Enter alone sends it
	// again, this time to the made-up answer.
	await expect(app.getByLabel('Message', { exact: true })).toBeFocused();
	await app.keyboard.press('Enter');
	const change = app.getByText('new', { exact: true });
	await expect(change).toBeVisible();
	// Of the five attributes in the answer, `id`, `style`, `data-a` and `onclick` have to be gone.
	// The comparison is exact, so one more name would fail it.
	expect(await change.evaluate((node) => node.getAttributeNames())).toEqual(['class']);
	const message = app.getByRole('listitem').filter({ hasText: 'Here you are' });
	const width = async (part: Locator) => (await part.boundingBox())!.width;
	// `class` may stay, but `fixed inset-0` must have no effect: an element stretched over the
	// window would be wider than the message it belongs to.
	expect(await width(change)).toBeLessThan(await width(message));
	await expect(message.locator('img, script, form')).toHaveCount(0);
	// The answer brings a “Pay” button of its own. The one button left in the message is the
	// page's.
	await expect(message.getByRole('button')).toHaveText(['Open full diff']);
});

test('gaps are filled before the PDF, which says what the screen says', async ({
	app,
	person,
	request
}) => {
	await app.goto(await editorOf(request, person, ADVICE));
	await write(app, 'Tea is free.');
	await press(app, 'PDF');
	const check = app.getByRole('dialog', { name: 'This contract is not ready to export' });
	await expect(check).toContainText('0 of 2 filled');
	// Escape doesn't take this check away: the next line fills in a field of it.
	await app.keyboard.press('Escape');
	await check.getByLabel('client_name').fill('Acme & Sons');
	await app.reload();
	await press(app, 'PDF');
	// The value typed before the reload counts as one of the two gaps, though nothing had been
	// applied to the contract yet.
	await expect(check).toContainText('1 of 2 filled');
	await press(app, 'Send to assistant');
	await expect(app.getByRole('dialog').last()).toContainText('Acme & Sons');
	// Starts listening before the press, as a quick download could otherwise be over before
	// anybody waits for it.
	const downloading = app.waitForEvent('download');
	await press(app, 'Apply and export');
	const download = await downloading;
	expect(download.suggestedFilename()).toBe(`${ADVICE}.pdf`);
	// Merging gives one string instead of one per page, so it doesn't matter on which page the
	// words stand.
	const pdf = await extractText(new Uint8Array(await readFile(await download.path())), {
		mergePages: true
	});
	// The “&” is there on purpose: escaped once too often, it would read “&amp;” in the PDF or on
	// the screen.
	expect(pdf.text).toContain('Acme & Sons');
	expect(pdf.text).toContain('Tea is free.');
	await expect(app.getByText('PDF downloaded')).toBeVisible();
	await expect(text(app)).toContainText('Acme & Sons');
});

test('a contract is drafted from a meeting, and opened the next time', async ({
	app,
	person,
	request
}) => {
	const meeting = await meetingNamed(request, person, 'First talk about the website');
	// Used twice. The first visit drafts a contract; the second has to find that one and not draft
	// another.
	const address = `/contracts/new/editor?from_meeting=${meeting}`;
	await app.goto('/contracts');
	await app.goto(address);
	// Holds the drafting back until the recording is running, so that the draft arrives in the
	// middle of it. Without this the order would be left to chance.
	const speaking = Promise.withResolvers<void>();
	await app.route('**/from-meeting/**', async (route) => {
		await speaking.promise;
		await route.continue();
	});
	await app.getByRole('button', { name: /· suggested/ }).click();
	await press(app, 'Start Recording');
	await expect(app.getByRole('button', { name: 'Stop Recording' })).toBeVisible();
	speaking.resolve();
	// The address changes from “new” to the contract's number while the microphone is on. That
	// change must not end the recording.
	await expect(app).toHaveURL(/\/contracts\/\d+\/editor$/);
	await expect(text(app)).toContainText('This agreement is between');
	await expect(app.getByText(/^Contract version 0\.0\.1 created!/)).toBeVisible();
	// The draft cuts nobody short
	const answering = app.waitForResponse(`**/meetings/${meeting}/contract/answer`);
	await press(app, 'Stop Recording');
	expect((await answering).ok()).toBe(true);
	const message = app.getByLabel('Message', { exact: true });
	await expect(message).not.toHaveValue('');
	// What the recording turns into isn't known beforehand, so it is read from the field and
	// compared with what the reload brings back.
	const answer = await message.inputValue();
	await app.reload();
	await expect(message).toHaveValue(answer);
	await write(app, 'Cakes are extra.');
	await app.getByRole('link', { name: 'Back' }).click();
	await expect(app).toHaveURL('/contracts');

	await app.goto(address);
	await expect(app.getByText(/^Contract loaded \(version \d+\)/)).toBeVisible();
	// The line was added after drafting. A new draft would not have it.
	await expect(text(app)).toContainText('Cakes are extra.');
});

test('where nothing was agreed, somebody has to want the draft', async ({
	app,
	person,
	request
}) => {
	const meeting = await meetingNamed(request, person, 'Draft review');
	// Nobody knows how good the meeting is, and a draft comes when it is wanted all the same
	await app.route('**/contract/readiness', () => {});
	await app.goto(`/contracts/new/editor?from_meeting=${meeting}`);
	await ask(app, 'friendly handshake');
	const warning = app.getByRole('alert');
	await expect(warning).toContainText("We couldn't find an agreement in this meeting");
	await press(app, 'Draft anyway');
	// What the meeting doesn't tell stays marked as a gap in the draft, instead of being filled
	// with a guess.
	await expect(text(app)).toContainText('[NEEDS: client_name]');
	await expect(app).toHaveURL(/\/contracts\/\d+\/editor$/);
});
