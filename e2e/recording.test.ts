/*
 * Checks recordings by the clock of their media elements: where they open, which line of the
 * transcript is marked, how several tracks run together, and how a failed upload leads to its
 * meeting. `positionOf` and `marked` read the two sides that have to agree, the time of the
 * element and the current line. Seeking and playing take a while, so positions are polled and not
 * read once. Just the transcript with thousands of segments is made up by a route.
 */
import type { Page } from '@playwright/test';
import { meetingNamed } from './meetings.ts';
import { expect, test } from './test.ts';

const player = (app: Page) => app.locator('video, audio');
/**
 * Works with a single element only: Playwright refuses to evaluate a locator that matches several,
 * so the test with many tracks reads them in another way.
 */
const positionOf = (app: Page) =>
	player(app).evaluate((element: HTMLMediaElement) => element.currentTime);
const marked = (app: Page) => app.locator('[aria-current=true]');

test('a recording opens at the named moment, and the transcript plays it', async ({
	app,
	person,
	request
}) => {
	await app.goto(
		`/meeting/${await meetingNamed(request, person, 'Website relaunch kickoff')}?t=65`
	);
	// Exactly 65 also means that the recording stands still at that moment and hasn't begun to
	// run.
	await expect.poll(() => positionOf(app)).toBe(65);
	await expect(marked(app)).toContainText('a reason to come back every morning');

	await app
		.getByRole('button', { name: /^Play transcript at .*What does the photographer/ })
		.click();
	await expect(marked(app)).toContainText('What does the photographer');
	await expect(marked(app)).toContainText('About nine hundred');

	await app.getByRole('button', { name: /^Edit segment at 00:00:00/ }).click();
	const text = app.getByLabel('Edit transcript segment');
	await text.fill('Good morning, all.');
	const tabs = app.getByRole('group', { name: 'Meeting content' });
	await tabs.getByRole('button', { name: 'settings' }).click();
	await tabs.getByRole('button', { name: 'source' }).click();
	// The unsaved text outlives the change to another tab and back.
	await expect(text).toHaveValue('Good morning, all.');
	// Opening the line at 00:00:00 for editing must not take the playback back to the start.
	await expect.poll(() => positionOf(app)).toBeGreaterThan(36);
	await app.getByRole('button', { name: 'Save', exact: true }).click();
	await app.getByRole('button', { name: 'Rename speaker Speaker 3' }).first().click();
	await app.getByLabel('Speaker name', { exact: true }).fill('Maja');
	await app.keyboard.press('Enter');
	const maja = app.getByRole('heading', { name: 'Maja' }).first();
	await expect(maja).toBeVisible();
	await app.reload();
	await expect(app.getByText('Good morning, all.')).toBeVisible();
	await expect(maja).toBeVisible();
});

test('thousands of segments are searched and scrolled, a few at a time', async ({
	app,
	person,
	request
}) => {
	// Segment n starts at 3n + 1 seconds, so the last one, 2999, starts at 8998.
	const segments = Array.from({ length: 3000 }, (_, at) => ({
		segment_id: at,
		start_time: at * 3 + 1,
		text: `Sentence number ${at}`
	}));
	await app.route('**/transcript', (route) => route.fulfill({ json: segments }));
	await app.goto(`/meeting/${await meetingNamed(request, person, 'Recorded call')}`);
	const rows = app.getByRole('button', { name: /^Play transcript/ });
	await expect(rows.first()).toBeVisible();
	// Just a part of the 3000 rows may be in the document at a time.
	expect(await rows.count()).toBeLessThan(200);
	const search = app.getByLabel('Search transcript', { exact: true });
	await search.fill('number 299');
	// Matches 299 itself and the ten from 2990 to 2999.
	await expect(rows).toHaveCount(11);
	await search.fill('');
	// The wheel turns whatever lies under the pointer, so the pointer has to be over the list.
	await rows.first().hover();
	// Rows get their real height when they come into view
	await expect(async () => {
		// The list changes its height as rows are measured, so one turn may end short of the last
		// row. Turning and looking are repeated together, with a short wait for each look.
		await app.mouse.wheel(0, 1_000_000);
		await expect(app.getByText('Sentence number 2999')).toBeInViewport({ timeout: 500 });
	}).toPass();
});

test('cameras keep in step, and a shared screen takes the stage while it runs', async ({
	app,
	person,
	request
}) => {
	await app.goto(`/meeting/${await meetingNamed(request, person, 'Draft review')}?t=8`);
	const tracks = app.getByRole('group', { name: 'Multi-track meeting player' });
	const screen = tracks.getByLabel('Screen shared by');
	// At 8 s the second camera, which joined at 5, is there, and the screen, which starts at 10,
	// is not.
	await expect(tracks.getByLabel('Camera of')).toHaveCount(2);
	await expect(screen).toHaveCount(0);
	await tracks.getByRole('button', { name: 'Play', exact: true }).click();
	await expect(screen).toBeVisible();
	// A paused element reports -1 and so falls out of step: with the sound at 12 a paused screen
	// differs by 13, not by 10.
	const times = () =>
		tracks
			.locator('audio, video')
			.evaluateAll((all) =>
				(all as HTMLMediaElement[]).map(({ currentTime, paused }) => (paused ? -1 : currentTime))
			);
	// The second camera joined after 5 s, the screen after 10
	await expect
		.poll(async () => {
			const [sound = 0, shared = 0, first = 0, second = 0] = await times();
			// With the sound at 12, the screen is at 2 and the cameras at 12 and 7, which gives
			// 10, 0 and 5.
			const starts = [sound - shared, sound - first, sound - second];
			// Rounding a small negative difference gives -0, which `toEqual` tells apart from 0;
			// adding 0 turns it into 0.
			return starts.map((start) => Math.round(start) + 0);
		})
		.toEqual([10, 0, 5]);
	// The screen has been running since 10, so the skip lands beyond 20, where it has already
	// ended.
	await tracks.getByRole('button', { name: 'Skip forward 10 seconds' }).click();
	await expect(screen).toHaveCount(0);
	await expect.poll(async () => (await times())[0]).toBeGreaterThan(20);
});

test('an upload that failed is worked on again and leads to its meeting', async ({
	app,
	person,
	request
}) => {
	const id = await meetingNamed(request, person, 'Planning round');
	// Leaves an entry in the history. Going back from the meeting has to end here, so the upload
	// page must have been replaced and not kept in between.
	await app.goto('/tasks');
	await app.goto(`/media/${id}?t=33`);
	await expect(app.getByText('The recording could not be read to its end.')).toBeVisible();
	await app.getByRole('button', { name: 'Retry Processing' }).click();
	await expect(app.getByRole('heading', { name: 'Generating Insights' })).toBeVisible();
	// The moment in the address is carried over to the meeting. Processing has to finish first,
	// hence the long wait.
	await expect(app).toHaveURL(`/meeting/${id}?t=33`, { timeout: 20_000 });
	await expect.poll(() => positionOf(app)).toBe(33);
	await app.goBack();
	await expect(app).toHaveURL('/tasks');
});
