import type { Page } from '@playwright/test';
import { addPerson, expect, signIn, test } from './test.ts';

type Watched = Window & { streams: MediaStream[]; holdPrompt?: Promise<void> };

test.beforeEach(({ context }) =>
	context.addInitScript(() => {
		const watched = window as unknown as Watched;
		watched.streams = [];
		const { mediaDevices } = navigator;
		const open = mediaDevices.getUserMedia.bind(mediaDevices);
		mediaDevices.getUserMedia = async (constraints) => {
			await watched.holdPrompt;
			const stream = await open(constraints);
			watched.streams.push(stream);
			return stream;
		};
	})
);

const microphones = (page: Page) =>
	page.evaluate(() => {
		const tracks = (window as unknown as Watched).streams.flatMap((stream) => stream.getTracks());
		return {
			opened: tracks.length,
			on: tracks.filter((track) => track.readyState === 'live').length
		};
	});

const savedCaptures = (page: Page) =>
	page.evaluate(async () => {
		const databases = await indexedDB.databases();
		if (!databases.some(({ name }) => name === 'quillora-capture-outbox')) return 0;
		return new Promise<number>((resolve) => {
			indexedDB.open('quillora-capture-outbox').onsuccess = (event) => {
				const { result } = event.target as IDBOpenDBRequest;
				const all = result.transaction('entries').objectStore('entries').getAll();
				all.onsuccess = () => {
					resolve(all.result.filter((entry) => !entry.isDraft).length);
					result.close();
				};
			};
		});
	});

const atoms = (page: Page) =>
	page.evaluate(async (): Promise<{ title: string; has_audio?: boolean }[]> => {
		const answer = await fetch('/api/v1/atoms?limit=500');
		return answer.json();
	});

async function openQuickCapture(page: Page, path: string | null = '/help') {
	if (path) await page.goto(path);
	const dialog = page.getByRole('dialog', { name: 'Quick Capture' });
	await expect(async () => {
		await page.keyboard.press('Control+Shift+Space');
		await expect(dialog).toBeVisible({ timeout: 500 });
	}).toPass();
	return dialog;
}

async function startRecording(page: Page) {
	const dialog = await openQuickCapture(page);
	await dialog.getByRole('button', { name: 'Voice' }).click();
	await dialog.getByRole('button', { name: 'Start Recording' }).click();
	await expect(dialog.getByText('Recording...')).toBeVisible();
	return dialog;
}

test('a thought typed at once becomes atoms', async ({ app }) => {
	const dialog = await openQuickCapture(app);
	await app.keyboard.type('Todo water the ferns. Which fern needs shade?');
	await dialog.getByRole('button', { name: 'Process Capture' }).click();
	await expect(app.getByText('Capture processed successfully')).toBeVisible();
	await expect(dialog).toBeHidden();
	const titles = (await atoms(app)).map(({ title }) => title).join('\n');
	expect(titles).toMatch(/water the ferns/i);
	expect(titles).toMatch(/which fern needs shade/i);
});

test('a thought caught offline survives a reload, waits for its owner and is sent once', async ({
	app,
	context,
	person,
	request
}) => {
	const receipts = '**/api/v1/capture/receipts';
	const dialog = await openQuickCapture(app);
	await context.setOffline(true);
	await app.keyboard.type('Todo repair the lighthouse');
	await dialog.getByRole('button', { name: 'Process Capture' }).click();
	await expect.poll(() => savedCaptures(app)).toBe(1);
	// The network comes back for the reload, but not yet for the capture
	await context.route(receipts, (route) => route.abort());
	await context.setOffline(false);
	await app.reload();
	const somebodyElse = await addPerson(request);
	await signIn(app, somebodyElse);
	await context.unroute(receipts);

	const sent: string[] = [];
	app.on('request', (asked) => {
		if (asked.url().endsWith('/capture/receipts')) sent.push(asked.postData() ?? '');
	});
	await openQuickCapture(app);
	await app.waitForTimeout(1000);
	expect(sent).toEqual([]);
	expect(await savedCaptures(app)).toBe(1);

	await signIn(app, person);
	await app.goto('/help');
	await expect(app.getByText('Sent 1 saved capture.')).toBeVisible();
	expect(await savedCaptures(app)).toBe(0);
	await openQuickCapture(app);
	await app.waitForTimeout(500);
	expect(sent).toHaveLength(1);
	const repairs = (await atoms(app)).filter(({ title }) => /lighthouse/.test(title));
	expect(repairs).toHaveLength(1);
});

test('a thought caught offline goes out when the network returns, without any panel', async ({
	app,
	context
}) => {
	await app.clock.install();
	const dialog = await openQuickCapture(app);
	await context.setOffline(true);
	await app.keyboard.type('Todo repair the lighthouse');
	await dialog.getByRole('button', { name: 'Process Capture' }).click();
	// Five tries, further and further apart
	await expect(async () => {
		await app.clock.runFor(4000);
		await expect(app.getByText('Saved on this device')).toBeVisible({ timeout: 200 });
	}).toPass();
	await dialog.getByRole('button', { name: 'Close modal' }).click();
	await context.setOffline(false);
	await expect.poll(() => savedCaptures(app)).toBe(0);
});

test('thoughts typed side by side survive a reload, and a refusal', async ({ app }) => {
	const thought = app.getByRole('main').getByRole('textbox', { name: 'Your thought' });
	await app.goto('/capture?mode=text');
	await thought.fill('Todo feed the owl');
	await openQuickCapture(app, null);
	await app.keyboard.type('Todo water');
	await app.reload();
	// Whoever comes first goes on with what was typed last
	await expect(thought).toHaveValue('Todo water');
	const dialog = await openQuickCapture(app, null);
	const inDialog = dialog.getByRole('textbox');
	await expect(inDialog).toHaveValue('Todo feed the owl');

	const receipts = '**/api/v1/capture/receipts';
	let refuse = () => {};
	await app.route(receipts, async (route) => {
		await new Promise<void>((resolve) => (refuse = resolve));
		await route.fulfill({ status: 422, json: { detail: 'Which owl?' } });
	});
	const asked = app.waitForRequest(receipts);
	await dialog.getByRole('button', { name: 'Process Capture' }).click();
	await asked;
	await app.keyboard.press('Escape');
	await expect(dialog).toBeHidden();
	refuse();
	await expect(app.getByText('Which owl?')).toBeVisible();
	await app.unroute(receipts);

	await openQuickCapture(app, null);
	await expect(dialog.getByRole('alert')).toHaveText('Which owl?');
	await inDialog.fill('Todo feed the snowy owl');
	await dialog.getByRole('button', { name: 'Process Capture' }).click();
	await expect(app.getByText('Capture processed successfully')).toBeVisible();
	await expect(thought).toHaveValue('Todo water');
	const owls = (await atoms(app)).filter(({ title }) => /owl/.test(title));
	expect(owls).toMatchObject([{ title: expect.stringContaining('snowy') }]);
});

test('a spoken thought becomes atoms, also when the dialog is closed by a slip', async ({
	app
}) => {
	const dialog = await startRecording(app);
	const before = (await atoms(app)).length;
	await dialog.getByText('1', { exact: true }).waitFor();
	await dialog.getByRole('button', { name: 'Stop & Process' }).click();
	await expect(app.getByText('Capture processed successfully')).toBeVisible();
	const after = await atoms(app);
	expect(after.length).toBeGreaterThan(before);
	expect(after[0]).toMatchObject({ has_audio: true });

	await startRecording(app);
	await dialog.getByText('1', { exact: true }).waitFor();
	await app.keyboard.press('Escape');
	await expect(dialog).toBeHidden();
	// The next thought is left alone when the slip's atoms arrive
	await app.keyboard.press('Control+Shift+Space');
	await app.keyboard.type('Another');
	await expect(app.getByText('Capture processed successfully')).toBeVisible();
	await expect(dialog.getByRole('textbox')).toHaveValue('Another');
	expect((await atoms(app)).length).toBeGreaterThan(after.length);
	expect((await microphones(app)).on).toBe(0);
});

test('an open panel follows another tab to the next user', async ({ app, context, person }) => {
	const thought = app.getByRole('textbox', { name: 'Your thought' });
	await app.goto('/capture?mode=text');
	await thought.fill('A secret');
	const other = await context.newPage();
	await signIn(other, await addPerson(other.request));
	await expect(thought).toHaveValue('');
	await thought.fill('Todo feed the owl');
	await app.getByRole('button', { name: 'Process Capture' }).click();
	await expect(app.getByText('Capture processed successfully')).toBeVisible();

	await signIn(app, person);
	await app.goto('/capture?mode=text');
	await expect(thought).toHaveValue('A secret');
});

test('a cancelled recording is thrown away', async ({ app }) => {
	const dialog = await startRecording(app);
	await dialog.getByText('1', { exact: true }).waitFor();
	await dialog.getByRole('button', { name: 'Cancel' }).click();
	await expect(dialog.getByRole('button', { name: 'Text' })).toBeVisible();
	await expect.poll(async () => (await microphones(app)).on).toBe(0);
	await app.waitForTimeout(300);
	expect(await savedCaptures(app)).toBe(0);
	await expect(app.getByText('Capture processed successfully')).toBeHidden();
});

test('closing while the browser asks for the microphone leaves it off', async ({ app }) => {
	const dialog = await openQuickCapture(app);
	await app.evaluate(() => {
		const { promise, resolve } = Promise.withResolvers<void>();
		Object.assign(window, { holdPrompt: promise, allow: resolve });
	});
	await dialog.getByRole('button', { name: 'Voice' }).click();
	await dialog.getByRole('button', { name: 'Start Recording' }).click();
	await app.keyboard.press('Escape');
	await expect(dialog).toBeHidden();
	await app.evaluate(() => (window as unknown as { allow: () => void }).allow());
	// One for the names of the microphones, one for the recording
	await expect.poll(() => microphones(app)).toEqual({ opened: 2, on: 0 });
});

test('a thought that the device can’t take holds the page until it is sent', async ({ app }) => {
	await app.addInitScript(() => {
		IDBObjectStore.prototype.put = () => {
			throw new DOMException('Full', 'QuotaExceededError');
		};
	});
	// A backend without receipts is asked once
	await app.route('**/api/v1/capture/receipts', (route) => route.fulfill({ status: 404 }));
	await app.route('**/api/v1/capture', (route) => route.fulfill({ status: 503 }));
	const dialog = await openQuickCapture(app);
	await app.keyboard.type('Todo repair the lighthouse');
	await dialog.getByRole('button', { name: 'Process Capture' }).click();
	await expect(app.getByText('Keep this page open until it is sent')).toBeVisible();

	const questions: string[] = [];
	app.on('dialog', (question) => {
		questions.push(question.type());
		void question.dismiss();
	});
	const reload = () => app.evaluate(() => setTimeout(() => location.reload()));
	await reload();
	await expect.poll(() => questions).toEqual(['beforeunload']);

	await app.unroute('**/api/v1/capture/receipts');
	await app.evaluate(() => dispatchEvent(new Event('online')));
	await expect(app.getByText('Sent 1 saved capture.')).toBeVisible();
	const reloaded = app.waitForEvent('load');
	await reload();
	await reloaded;
	expect(questions).toHaveLength(1);
});
