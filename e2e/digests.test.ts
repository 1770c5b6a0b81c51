/*
 * Checks the pages that sum things up: spoken digests, capture insights and analytics. Requests
 * are made to fail once, hang or come back in the wrong order, and the page has to show which part
 * is affected, keep the rest usable and recover on a retry. A route with `times: 1` steps aside
 * after its first use, so the retry that follows reaches the backend; the others stay until they
 * are lifted. The test for sound puts its own Audio class into the page, as a sound object can't
 * be found on screen.
 */
import { expect, test } from './test.ts';

test('my week tells itself, as far as I want to hear it', async ({ app }) => {
	await app.route('**/api/v1/digests', (route) => route.fulfill({ status: 500 }), { times: 1 });
	await app.goto('/digests');
	await expect(app.getByRole('alert')).toBeVisible();
	await expect(app.getByText('No digests yet')).toBeHidden();
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByText('No digests yet')).toBeVisible();

	await app.getByRole('button', { name: 'Generate now' }).first().click();
	const digest = app.getByRole('button', { name: 'Weekly digest' });
	await expect(digest).toContainText('Today');

	await app.route('**/digests/sound/*', (route) => route.abort(), { times: 1 });
	await digest.click();
	await expect(app.getByRole('alert')).toContainText('Could not play this digest.');
	// The press had no sound to follow it, so the button must not go on looking as if the digest
	// were playing.
	await expect(digest).toHaveAttribute('aria-pressed', 'false');
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(app.getByRole('alert')).toBeHidden();

	await digest.click();
	const seek = app.getByRole('slider', { name: 'Seek' });
	// Reads like “0:03 of 0:42”. A position of 0:00 doesn't match, so the sound has to be moving,
	// and a length under ten seconds doesn't either.
	await expect(seek).toHaveAttribute('aria-valuetext', /^0:0[1-9] of 0:[1-5]\d$/);
	await expect(digest).toHaveAttribute('aria-pressed', 'true');
	// Found by its present label, so this also says that playback begins at normal speed.
	await app.getByRole('button', { name: 'Playback speed: 1x' }).click();
	// Jumps to the end, where playing stops by itself: the button is released and the slider stays
	// at 100 instead of going back to the start.
	await seek.press('End');
	await expect(digest).toHaveAttribute('aria-pressed', 'false');
	await expect(seek).toHaveAttribute('aria-valuenow', '100');
});

test('the sound ends with its page', async ({ app }) => {
	// Runs before the page's own scripts, so each `new Audio` there makes one of these and is
	// noted in `window.sounds`. `extends Audio` is worked out before the assignment and so still
	// means the browser's class.
	await app.addInitScript(() => {
		const sounds: HTMLAudioElement[] = ((window as { sounds?: unknown }).sounds = []);
		window.Audio = class extends Audio {
			constructor(address?: string) {
				super(address);
				sounds.push(this);
			}
		};
	});
	// Gives one value per sound, true when it is paused: [false] is one sound playing, [true] the
	// same one stopped. Plain values are returned, as the elements themselves can't leave the
	// page.
	const isSilent = () =>
		app.evaluate(() =>
			(window as unknown as { sounds: HTMLAudioElement[] }).sounds.map((sound) => sound.paused)
		);
	await app.goto('/digests');
	await app.getByRole('button', { name: 'Generate now' }).first().click();
	await app.getByRole('button', { name: 'Weekly digest' }).click();
	await expect.poll(isSilent).toEqual([false]);
	// Follows a link and doesn't use `goto`: a newly loaded document would stop the sound anyway
	// and lose the list of sounds.
	await app.getByRole('link', { name: 'Contacts' }).first().click();
	await expect(app.getByRole('heading', { name: 'Contacts', level: 1 })).toBeVisible();
	expect(await isSilent()).toEqual([true]);
});

test.describe('far west of the backend', () => {
	test.use({ timezoneId: 'America/Los_Angeles' });

	test('the latest range counts, by the time that it says', async ({ app }) => {
		// Twenty hours ago, inside the range of 24. Without the Z the text names no zone, and
		// `Date` takes such a time as local.
		const created_at = new Date(Date.now() - 20 * 3600_000).toISOString().replace('Z', '');
		const email = { kind: 'email', label: '', score: 1, args: {} };
		// One thought with two suggestions of the same kind still has to count as one capture.
		const thought = { title: 'Ask Jonas', status: 'committed', suggested_actions: [email, email] };
		let release = () => {};
		const held = new Promise<void>((resolve) => (release = resolve));
		let asked = 0;
		await app.route('**/api/v1/atoms', async (route) => {
			// The first request is held and will answer with an empty list. The second, sent when
			// the range is changed, gets the thought at once, so the older answer arrives last.
			const isFirst = asked++ === 0;
			if (isFirst) await held;
			await route.fulfill({ json: isFirst ? [] : [{ ...thought, created_at }] });
		});
		await app.goto('/workflow-insights');
		await app.getByLabel('Range').selectOption('Last 24 hours');
		// The label and its figure are separate elements, so the step up to the parent takes in
		// both.
		const captures = app.getByText('in Last 24 hours').locator('..');
		await expect(captures).toContainText('Total captures 1');
		const first = app.waitForResponse('**/api/v1/atoms');
		release();
		// `finished` waits for the whole body. Only then can the late, empty answer do harm, and
		// the count has to stay at 1.
		await (await first).finished();
		await expect(captures).toContainText('Total captures 1');
		await expect(app.getByText('On target. Suggestions are being acted on.')).toBeVisible();
		await expect(
			app.getByRole('progressbar', { name: 'Commit rate for Communication suggestions' })
		).toHaveAttribute('aria-valuenow', '100');

		await app.unroute('**/api/v1/atoms');
		// The request succeeds, but with an object where a list belongs. That has to be reported
		// as a failure and not counted as no captures.
		await app.route('**/api/v1/atoms', (route) => route.fulfill({ json: {} }), { times: 1 });
		await app.getByLabel('Range').selectOption('All time');
		await expect(app.getByRole('alert')).toContainText('Could not load your capture insights.');
		await expect(captures).toBeHidden();
		await app.getByRole('button', { name: 'Try again' }).click();
		await expect(app.getByText('in All time')).toBeVisible();
	});
});

test('no part of the analytics waits for another, nor hides it', async ({ app }) => {
	const panel = (name: string) => app.getByRole('region', { name });
	const [figures, captures] = [panel('Quick stats'), panel('Recent captures')];
	const tasks = panel('Recent tasks');
	await app.route('**/search?type_filter=atom*', (route) => route.abort(), { times: 1 });
	// A handler that does nothing leaves the request open for good. The other panels have to
	// appear without it.
	await app.route('**/search?type_filter=task*', () => {});
	await app.goto('/analytics');
	await expect(figures).toContainText('Current streak 4 days');
	await expect(captures.getByRole('alert')).toContainText('Could not load your recent captures.');
	await expect(captures.getByText('No captures yet')).toBeHidden();
	await expect(tasks).toBeVisible();
	await captures.getByRole('button', { name: 'Try again' }).click();
	// Five are shown at first; the button names the full number, 10, and brings the rest.
	await expect(captures.getByRole('listitem')).toHaveCount(5);
	await captures.getByRole('button', { name: 'Show all 10 captures' }).click();
	await expect(captures.getByRole('listitem')).toHaveCount(10);

	await app.unroute('**/search?type_filter=task*');
	await app.route('**/user/stats', (route) => route.fulfill({ status: 503 }));
	await app.reload();
	await expect(app.getByText('Could not load your stats (HTTP 503).')).toBeVisible();
	// The tasks are no longer held up and load in full, although the stats beside them have
	// failed.
	await expect(tasks.getByRole('listitem')).toHaveCount(5);
	await app.unroute('**/user/stats');
	await app.getByRole('button', { name: 'Try again' }).click();
	await expect(figures).toBeVisible();
	await expect(app.getByText('days streak')).toBeVisible();

	await app.route('**/api/v1/**', (route) => route.abort());
	await app.reload();
	// One alert for each part that loads by itself: stats, captures and tasks.
	await expect(app.getByRole('alert')).toHaveCount(3);
	await app.unrouteAll();
	// The browser never was offline, so the event is sent by hand. It has to make all three parts
	// load again without a press on “Try again”.
	await app.evaluate(() => window.dispatchEvent(new Event('online')));
	await expect(figures).toBeVisible();
	await expect(app.getByRole('alert')).toHaveCount(0);
});
