/*
 * Takes files, recordings, notes and online meetings through the new-meeting steps and checks that
 * each becomes a meeting exactly as often as it should. The tests go through `choose` and mostly
 * `start`, then break something: the line, an answer, or the page itself by a reload. Afterwards
 * `meetingsNamed` asks the server directly, because a repeated upload that made a second meeting
 * would not show on the page. Drafts and recordings must outlive a reload, but be gone once their
 * meeting exists.
 */
import { readFileSync } from 'node:fs';
import type { APIRequestContext, Page } from '@playwright/test';
import { findChromium } from '../scripts/chromium.js';
import { installFakeShell } from '../src/lib/native/testing.ts';
import { expect, test, type TestPerson } from './test.ts';

// Chromium supplies a made-up microphone and camera and grants access without a prompt, so
// recordings run with nobody there. Launch options belong at the top level, as they call for a
// browser of their own.
test.use({
	launchOptions: {
		executablePath: findChromium(),
		args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']
	}
});

const sample = readFileSync(new URL('../local-backend/media/samples/screen.mp4', import.meta.url));
/**
 * The same bytes under any name: passing a buffer instead of a path lets a test choose the file
 * name, from which the title is derived.
 */
const fileNamed = (name: string) => ({ name, mimeType: 'video/mp4', buffer: sample });

type Listed = { name: string; team_id: number | null; is_unread: boolean };

/** The meetings of that name in somebody's timeline. */
async function meetingsNamed(
	request: APIRequestContext,
	{ username, password }: Pick<TestPerson, 'username' | 'password'>,
	name: string
): Promise<Listed[]> {
	// Signs in anew with the given name and password instead of using the page's session, so a
	// test can also look into a colleague's timeline.
	const login = await request.post('/api/v1/auth/login', { form: { username, password } });
	const { access_token } = await login.json();
	const answer = await request.get('/api/v1/meetings/timeline', {
		params: { search: name },
		headers: { Authorization: `Bearer ${access_token}` }
	});
	return (await answer.json()).meetings;
}

async function choose(app: Page, source: string, team?: { index: number }) {
	// From the timeline it follows the link, which keeps the running page and its history. From
	// anywhere else it loads `/new-meeting` afresh, so whatever lived only in the page's memory is
	// gone.
	if (new URL(app.url()).pathname !== '/meetings/timeline') await app.goto('/new-meeting');
	else await app.getByRole('link', { name: 'Add meeting' }).click();
	await app.getByRole('button', { name: source }).click();
	// The index counts from zero and the first option stands for no team, so `{ index: 1 }` picks
	// the first real one.
	if (team) await app.getByLabel('Team (optional)').selectOption(team);
	await app.getByRole('button', { name: 'Next step' }).click();
}

const start = (app: Page) => app.getByRole('button', { name: 'Start Processing' }).click();

test('a file becomes a meeting of the team', async ({ app, person, request }) => {
	await choose(app, 'Import file', { index: 1 });
	await app.locator('input[type=file]').setInputFiles(fileNamed('budget-talk.mp4'));
	await start(app);
	// The title comes from the file name: `budget-talk.mp4` loses its ending, the hyphen becomes a
	// space and the first letter a capital.
	await expect(app.getByLabel('Meeting title')).toHaveValue('Budget talk');
	// Long enough to be seen
	await app.route('**/upload-chunked*', async (route) => {
		await new Promise((resolve) => setTimeout(resolve, 500));
		await route.continue();
	});
	await app.getByRole('button', { name: 'Continue' }).click();
	await expect(app.getByText('Do not close this window!')).toBeVisible();
	await expect(app).toHaveURL(/\/meeting\/\d+$/);
	await expect(app.getByRole('heading', { name: 'Budget talk' })).toBeVisible();

	// The person carries colleagues that `TestPerson` does not declare, hence the cast. They sign
	// in with the same password, and finding the meeting unread in their timeline shows that it
	// went to the team.
	const [colleague] = (person as TestPerson & { colleagues: { username: string }[] }).colleagues;
	const [meeting] = await meetingsNamed(
		request,
		{ ...colleague!, password: person.password },
		'Budget talk'
	);
	expect(meeting).toMatchObject({ name: 'Budget talk', is_unread: true });
});

test('of three files the refused one alone is sent again', async ({ app, person, request }) => {
	await choose(app, 'Import file');
	await app
		.locator('input[type=file]')
		.setInputFiles(['a', 'b', 'c'].map((name) => fileNamed(`Round ${name}.mp4`)));
	await start(app);
	await app.getByText('Manual input').first().click();
	await app.getByLabel('Meeting title').fill('Trio');
	const sent: string[] = [];
	await app.route('**/upload-chunked*', (route) => {
		const title = new URL(route.request().url()).searchParams.get('title')!;
		sent.push(title);
		// Refuses the second file as long as fewer than six requests have been counted, this one
		// included. That leaves room for repeated tries before the page reports the failure.
		return title === 'Trio - Round b' && sent.length < 6
			? route.fulfill({ status: 500 })
			: route.continue();
	});
	await app.getByRole('button', { name: 'Continue' }).click();
	await expect(app.getByRole('alert')).toContainText('2 file(s) uploaded. 1 failed:', {
		timeout: 20_000
	});
	await expect(app.getByRole('alert')).toContainText('Round b.mp4');
	// Sets the count to six whatever it was, so the next request is the seventh and no longer
	// refused. It also lands at index 6, which lets `slice(6)` show the second round alone: only
	// Round b, sent once.
	sent.length = 6;
	await app.getByRole('button', { name: 'Continue' }).click();
	await expect(app).toHaveURL(/\/meeting\/\d+$/);
	expect(sent.slice(6)).toEqual(['Trio - Round b']);
	expect(await meetingsNamed(request, person, 'Trio')).toHaveLength(3);
});

test('an import goes on around the app and over a broken line, and arrives once', async ({
	app,
	context,
	person,
	request
}) => {
	await choose(app, 'Import file');
	await app.locator('input[type=file]').setInputFiles(fileNamed('long-talk.mp4'));
	await start(app);
	await expect(app.getByLabel('Meeting title')).toHaveValue('Long talk');
	// Despite its name `isOffline` is a promise; the intercepted upload waits on it until
	// `breakLine` is called.
	const { promise: isOffline, resolve: breakLine } = Promise.withResolvers<void>();
	// It arrives, but the answer gets lost with the line
	await app.route(
		'**/upload-chunked*',
		async (route) => {
			await route.fetch();
			await isOffline;
			await route.abort();
		},
		{ times: 1 }
	);
	await app.getByRole('button', { name: 'Continue' }).click();
	await app.getByRole('link', { name: 'Go on in the background' }).click();
	await expect(app.getByText('“long-talk.mp4” is still on its way.')).toBeVisible();
	// Offline comes before the lost answer. The other way round, the page could try again over a
	// line that still works and would never have to wait.
	await context.setOffline(true);
	breakLine();
	await app.getByRole('link', { name: 'Show', exact: true }).click();
	await expect(app.getByText('Waiting for your internet connection.')).toBeVisible();
	await app.getByRole('link', { name: 'Go on in the background' }).click();
	await context.setOffline(false);
	// The single interception is used up, so the next try reaches the server, which already has
	// the file. The count at the end must still be one.
	await expect(app.getByText('“long-talk.mp4” has arrived.')).toBeVisible({ timeout: 30_000 });
	await app.getByRole('link', { name: 'Open', exact: true }).click();
	await expect(app.getByRole('heading', { name: 'Long talk' })).toBeVisible();
	expect(await meetingsNamed(request, person, 'Long talk')).toHaveLength(1);
});

test('a running recording is left only on purpose, and waits on the device', async ({ app }) => {
	// Starting from the timeline makes `choose` use the link, so going back leads to a page inside
	// the app.
	await app.goto('/meetings/timeline');
	await choose(app, 'Record local meeting');
	await app.getByRole('checkbox', { name: 'Voice' }).click();
	await app.getByRole('button', { name: 'Start Recording' }).click();
	await expect(app.getByRole('timer')).toHaveText('00:00:02');
	const question = app.getByRole('dialog', { name: 'Leave your recording?' });
	// Kept as functions so that each way out is tried only when its turn comes. The last is used
	// once more below, this time to leave for real.
	const leave = [
		() => app.goBack(),
		() => app.getByRole('link', { name: 'Flow', exact: true }).click(),
		() => app.getByRole('button', { name: 'Step 2 Settings' }).click()
	];
	for (const way of leave) {
		await way();
		await expect(question).toBeVisible();
		await question.getByRole('button', { name: 'Cancel' }).click();
		await expect(app.getByText('Recording in Progress')).toBeVisible();
	}
	await leave[2]!();
	await question.getByRole('button', { name: 'Stop and leave' }).click();
	await expect(app.getByRole('heading', { name: 'Configure meeting' })).toBeVisible();
	// Leaving stopped the recording but did not discard it: it is still offered for processing.
	await app.getByRole('link', { name: 'Show', exact: true }).click();
	await expect(app.getByText('Ready to process')).toBeVisible();
});

test('a recording survives a reload in its middle', async ({ app, person, request }) => {
	await choose(app, 'Record local meeting');
	await app.getByRole('checkbox', { name: 'Voice' }).click();
	await app.getByRole('button', { name: 'Start Recording' }).click();
	// A range instead of one exact second, because the check looks only now and then and could
	// miss it. The reload then comes without the recording having been stopped.
	await expect(app.getByRole('timer')).toHaveText(/00:00:0[7-9]/);
	await app.reload();

	await choose(app, 'Record local meeting');
	await expect(app.getByText('Ready to process')).toBeVisible();
	// It arrives, but the answer gets lost
	await app.route(
		'**/media/upload',
		async (route) => {
			await route.fetch();
			await route.abort();
		},
		{ times: 1 }
	);
	await start(app);
	await expect(app.getByRole('alert')).toBeVisible();
	// The first upload did arrive, so this second try must lead to the same meeting and not to
	// another.
	await start(app);
	await expect(app).toHaveURL(/\/meeting\/\d+$/);
	expect(await meetingsNamed(request, person, 'Meeting Recording')).toHaveLength(1);

	await choose(app, 'Record local meeting');
	await expect(app.getByText('Select audio source')).toBeVisible();
	// A check for absence passes at once. The pause gives a leftover recording time to turn up
	// first.
	await app.waitForTimeout(300);
	await expect(app.getByText('Ready to process')).toHaveCount(0);
});

test('notes that are a meeting by now are not offered again', async ({ app, person, request }) => {
	await choose(app, 'Manual notes');
	await app.getByLabel('Add text').fill('We met');
	await app.reload();
	await choose(app, 'Manual notes');
	await expect(app.getByLabel('Add text')).toHaveValue('We met');
	// It arrives, but the answer gets lost
	await app.route(
		'**/media/upload',
		async (route) => {
			await route.fetch();
			await route.abort();
		},
		{ times: 1 }
	);
	await start(app);
	await expect(app.getByRole('alert')).toBeVisible();
	await start(app);
	await expect(app).toHaveURL(/\/meeting\/\d+$/);
	expect(await meetingsNamed(request, person, 'Manual Notes')).toHaveLength(1);
	// Only now, with the meeting made, may the notes be forgotten; after the failed try they were
	// still needed.
	await choose(app, 'Manual notes');
	await expect(app.getByLabel('Add text')).toHaveValue('');
});

test('a phone without a network sends its recording later, once and to its team', async ({
	app,
	context,
	person,
	request
}) => {
	// The function is pasted into the page as source text, so it must not rely on anything outside
	// its own body. It runs before the page's own scripts at every load.
	await app.addInitScript(`globalThis.shell = (${installFakeShell})()`);
	await choose(app, 'Record local meeting', { index: 1 });
	await app.getByRole('button', { name: 'Start Recording' }).click();
	await expect(app.getByText('Recording in Progress')).toBeVisible();
	await context.setOffline(true);
	await app.getByRole('button', { name: 'Stop & Upload' }).click();
	await expect(app.getByRole('alert')).toContainText(
		'Recording saved. It will upload automatically when connection is restored.'
	);
	await app.getByRole('button', { name: 'Record again' }).click();
	await context.setOffline(false);
	await expect(app.getByText('Saved recording uploaded successfully')).toBeVisible();
	const meetings = await meetingsNamed(request, person, 'Meeting Recording');
	// An array here must match in length too, so this also proves that there is one meeting.
	// `expect.any(Number)` rejects the `null` of a meeting without a team.
	expect(meetings).toMatchObject([{ team_id: expect.any(Number) }]);
});

test('a phone that is restarted in the middle sends only the rest, once', async ({
	app,
	person,
	request
}) => {
	// A recording left over from before, not yet tried. With 20,000 bytes and parts of 10,000 it
	// takes two requests: bytes 0 to 9999 and 10000 to 19999.
	const recording = {
		path: 'talk.m4a',
		fileName: 'talk.m4a',
		mimeType: 'audio/mp4',
		sizeBytes: 20_000,
		uploadUrl: '/api/v1/media/upload-chunked?filename=1_talk.m4a&title=Long+talk',
		lastAttemptAt: null,
		attemptCount: 0,
		// The line was slow before
		partBytes: 10_000
	};
	// Runs again after the reload. The fake shell needs its file each time, but `??=` writes the
	// pending upload only once; a plain assignment would wipe out the progress that the test is
	// about.
	await app.addInitScript(`
		(${installFakeShell})().recorder.files.push('talk.m4a');
		localStorage.pendingUploads ??= '${JSON.stringify([recording])}';
	`);
	const sent: string[] = [];
	const { promise: arrived, resolve: arrive } = Promise.withResolvers<void>();
	await app.route('**/upload-chunked*', async (route) => {
		sent.push(route.request().headers()['content-range']!);
		// Only the second request is held back. The server gets it, the page never hears of it,
		// and the reload follows.
		if (sent.length !== 2) return route.continue();
		// Its answer gets lost with the app
		await route.fetch();
		arrive();
	});
	await app.goto('/contacts');
	await arrived;
	await app.reload();
	await expect(app.getByText('Saved recording uploaded successfully')).toBeVisible();
	const rest = 'bytes 10000-19999/20000';
	// The first part was confirmed and is not sent again. The second has to be, since the page
	// cannot know that it arrived.
	expect(sent).toEqual(['bytes 0-9999/20000', rest, rest]);
	expect(await meetingsNamed(request, person, 'Long talk')).toHaveLength(1);
});

test('a tag that was half typed is there after a reload, and gone once it is added', async ({
	app
}) => {
	const openTags = async () => {
		await app.goto('/new-meeting');
		await app.getByRole('button', { name: 'Manual notes' }).click();
	};
	const value = app.getByLabel('Value');
	await openTags();
	await app.getByRole('button', { name: 'Add tag' }).click();
	await app.getByLabel('Key', { exact: true }).selectOption('client');
	await value.fill(' lighthouse ');
	await openTags();
	// Add tag is not clicked after this load: a half-typed tag has to open its form by itself,
	// spaces included. Once added, the tag reads `client:lighthouse` without them.
	await expect(value).toHaveValue(' lighthouse ');
	await value.press('Enter');
	await expect(app.getByText('client:lighthouse', { exact: true })).toBeVisible();
	await openTags();
	await app.getByRole('button', { name: 'Add tag' }).click();
	await expect(value).toHaveValue('');
});

test('what was chosen for a meeting outlives a reload, until there is one', async ({ app }) => {
	await app.goto('/new-meeting');
	await app.getByRole('button', { name: 'Manual notes' }).click();
	const team = app.getByLabel('Team (optional)');
	const tag = app.getByRole('button', { name: 'Remove client:acme' });
	await team.selectOption({ index: 1 });
	await app.getByRole('button', { name: 'Add tag' }).click();
	await app.getByRole('button', { name: 'client:acme' }).click();
	await app.reload();
	await expect(tag).toBeVisible();
	await expect(team).not.toHaveValue('');

	await app.getByRole('button', { name: 'Next step' }).click();
	await app.getByLabel('Add text').fill('We met');
	await app.reload();
	await expect(app.getByLabel('Add text')).toHaveValue('We met');
	await start(app);
	await expect(app).toHaveURL(/\/meeting\/\d+$/);
	// Back from the meeting to the notes, then back to the settings. Both steps must be empty, or
	// the next meeting would inherit the team, tag and text of this one.
	await app.goBack();
	await expect(app.getByLabel('Add text')).toHaveValue('');
	await app.goBack();
	await expect(team).toHaveValue('');
	await expect(tag).toHaveCount(0);
});

test('an online meeting leads to its live room', async ({ app, person, request }) => {
	await choose(app, 'Record online meeting');
	await app.getByLabel('Meeting name').fill('Lighthouse');
	await app.route(
		/\/api\/v1\/meetings\/$/,
		async (route) => {
			await route.fetch();
			await route.abort();
		},
		{ times: 1 }
	);
	await app.keyboard.press('Enter');
	await expect(app.getByRole('alert')).toBeVisible();
	await app.getByRole('button', { name: 'Create Meeting' }).click();
	await expect(app.getByRole('heading', { name: 'Meeting Ready' })).toBeVisible();
	await expect(app.getByText(/\/meeting\/\d+\/live$/)).toBeVisible();
	expect(await meetingsNamed(request, person, 'Lighthouse')).toHaveLength(1);
	await app.getByRole('button', { name: 'Join Meeting' }).click();
	await expect(app).toHaveURL(/\/meeting\/\d+\/live$/);
});
