/*
 * Runs the app with a real service worker and checks offline pages, queued captures, updates, push
 * notifications and the login message without a network. A script put into each page before its
 * own code turns the worker on and records the app's events in a list on the window, which the
 * tests read back. Tests first wait until the worker controls the page, since going offline
 * earlier would prove nothing about it. The other helpers read the queue from IndexedDB, switch
 * users, register a new worker or deliver a push through the debugging protocol.
 */
import type { BrowserContext, Page } from '@playwright/test';
import type { Atom } from '../src/lib/capture/atoms/atom.ts';
import { addPerson, expect, signIn, test, type TestPerson } from './test.ts';

type Seen = { name: string; detail: Record<string, unknown> };
type Watched = Window & { seen: Seen[]; controlled: boolean };

test.describe.configure({ timeout: 60_000 });

// An init script runs again in every new document before the page's scripts. The listeners are
// therefore in place before the app can send an event, and the list starts empty after each load
// or reload.
test.beforeEach(({ context }) =>
	context.addInitScript(() => {
		// Without it a local host runs no worker
		localStorage.setItem('forceSW', 'true');
		const seen: Seen[] = [];
		// This is read once, as the document starts. A page that is taken over later keeps false
		// here, and only a load that began under a worker has true.
		Object.assign(window, { seen, controlled: !!navigator.serviceWorker.controller });
		for (const name of [
			'capture-queued',
			'sync-complete',
			'notification-clicked',
			'notification-dismissed'
		])
			addEventListener(name, (event) => seen.push({ name, detail: (event as CustomEvent).detail }));
	})
);

const seen = (page: Page) => page.evaluate(() => (window as unknown as Watched).seen);

/** The first worker takes over with a reload; from then on a page starts under its control. */
async function openWithWorker(page: Page, path: string) {
	// The first load normally has no controller, so the wait lasts through the reload and ends in
	// the document that started with one. Waiting for the complete state keeps the caller from
	// acting in the middle of that load.
	await page.goto(path);
	await page.waitForFunction(
		() => (window as unknown as Watched).controlled && document.readyState === 'complete'
	);
}

const captureOffline = (page: Page, texts: string[]) =>
	page.evaluate(async (texts) => {
		// The requests start together rather than one after the other, which makes their writes to
		// the queue overlap.
		const answers = texts.map(async (text) => {
			const form = new FormData();
			form.append('mode', 'voice');
			form.append('text', text);
			// The quoted codecs contain a comma, so a data URL made from this blob has one before
			// the comma that ends its header. Code that cut it at the first comma would damage the
			// audio.
			form.append('audio', new Blob([text], { type: 'audio/webm;codecs="vp8,opus"' }), 'a.webm');
			form.append('language', 'da');
			const answer = await fetch('/api/v1/capture', { method: 'POST', body: form });
			return [answer.status, (await answer.json()).queued];
		});
		return Promise.all(answers);
	}, texts);

/** As if another tab had signed somebody in: the next token asked for is theirs. */
async function signInOffline(page: Page, { username, password }: TestPerson) {
	// This request is sent by the test process and not by the page, so it gets through while the
	// browser context is offline.
	const answer = await page.request.post('/api/v1/auth/login', { form: { username, password } });
	const { access_token: token } = await answer.json();
	await page.evaluate((token) => {
		localStorage.setItem('auth', JSON.stringify({ token }));
		// A browser does not send the storage event to the window that made the change, so it is
		// dispatched by hand.
		dispatchEvent(new StorageEvent('storage', { key: 'auth' }));
	}, token);
}

const queue = (page: Page) =>
	page.evaluate(
		() =>
			new Promise<Record<string, unknown>[]>((resolve) => {
				const opening = indexedDB.open('quillora-offline', 1);
				opening.onsuccess = () => {
					const store = opening.result
						.transaction('offline-captures')
						.objectStore('offline-captures');
					// The whole queue is one record under a single key. Without that record the
					// result is undefined, which becomes an empty list.
					store.get('queue').onsuccess = (event) =>
						resolve((event.target as IDBRequest).result ?? []);
				};
			})
	);

test('the app opens without a network, and never answers from a stale backend', async ({
	app,
	context
}) => {
	await openWithWorker(app, '/help');
	// Both addresses are fetched while the network is there, so that the worker has had its chance
	// to keep them. The check on the cached paths below would mean little otherwise.
	await app.evaluate(() =>
		Promise.all(['/health', '/media/secret.txt'].map((path) => fetch(path)))
	);
	const kept = await app.evaluate(async () => {
		const [name] = await caches.keys();
		const requests = await (await caches.open(name!)).keys();
		return { name, paths: requests.map((request) => new URL(request.url).pathname) };
	});
	expect(kept.name).toMatch(/^quillora-[0-9a-z]{8}$/);
	expect(kept.paths).toEqual(expect.arrayContaining(['/', '/checkin', '/meetings', '/tasks']));
	expect(kept.paths.filter((path) => /health|media|\/api\//.test(path))).toEqual([]);

	const title = await app.locator('h1').first().textContent();
	// The pages for offline use are fetched once this one has been quiet for a while
	await app.waitForTimeout(5000);
	await context.setOffline(true);
	// This query was not opened before, so the page has to be found without an exact match of the
	// address.
	await app.goto('/help?anywhere');
	await expect(app.locator('h1').first()).toHaveText(title!);
	const answers = await app.evaluate(async () => [
		await fetch('/api/v1/tasks').then(async (a) => [a.status, await a.json()]),
		await fetch('/health').catch(() => 'failed'),
		// A long upload must not depend on the worker's life
		...(await Promise.all(
			['/api/v1/media/upload', '/api/v1/capture/receipts'].map((address) =>
				fetch(address, { method: 'POST', body: new FormData() }).catch(() => 'failed')
			)
		)),
		await new Promise((resolve) => {
			const stream = new EventSource('/api/v1/documents/1/stream');
			// The error handler runs after a failed attempt as well as at the end. CONNECTING
			// means the browser will try again, while CLOSED would mean it has stopped. Closing
			// the stream afterwards ends the attempts.
			stream.onerror = () => {
				// Otherwise it has given up
				resolve(stream.readyState === EventSource.CONNECTING && 'connects again');
				stream.close();
			};
		})
	]);
	expect(answers).toEqual([
		[503, { error: 'Network unavailable' }],
		'failed',
		'failed',
		'failed',
		'connects again'
	]);

	await app.goto('/checkin');
	await expect(app.getByRole('heading', { name: 'Check-in' })).toBeVisible();
	await app.goto('/meetings');
	await expect(app.getByRole('heading', { name: 'Meeting timeline' })).toBeVisible();

	await app.getByRole('link', { name: 'Flow', exact: true }).click();
	await expect(app.getByRole('heading', { name: 'This page needs the internet.' })).toBeVisible();
	await context.setOffline(false);
	// Nothing is clicked after the network returns, so the page has to recover by itself.
	await expect(app.getByRole('heading', { name: 'Flow', exact: true })).toBeVisible();
});

test('captures made offline wait for their own user', async ({ app, context, person, request }) => {
	await openWithWorker(app, '/help');
	await context.setOffline(true);
	const texts = ['Call the baker', 'Water the plants'];
	expect(await captureOffline(app, texts)).toEqual([
		[202, true],
		[202, true]
	]);
	// The counts show that the second capture was added to the first. Had both read an empty queue
	// and written back, the counts would be 1 and 1, and one capture would be lost.
	expect((await seen(app)).map(({ detail }) => detail.count)).toEqual([1, 2]);
	const kept = await queue(app);
	// The captures race, so their order is not fixed. The list is sorted before comparing, and the
	// expected texts already stand in alphabetical order.
	expect(kept.map(({ text }) => text).sort()).toEqual(texts);
	expect(kept[0]!.audio).toMatch(/^data:audio\/webm.*;base64,/);
	// No token is stored with a capture, so sending it later depends on who is signed in then.
	expect(JSON.stringify(kept)).not.toContain('Bearer');

	const somebodyElse = await addPerson(request);
	await signInOffline(app, somebodyElse);
	await context.setOffline(false);
	// That nothing is sent cannot be awaited as an event. The test gives a wrong sync one second
	// to happen and then finds both captures still queued.
	await app.waitForTimeout(1000);
	expect(await queue(app)).toHaveLength(2);

	await signIn(app, person);
	// Opening the page starts a new list of events, so the sync-complete found below belongs to
	// the rightful user's visit.
	await app.goto('/help');
	await expect
		.poll(() => seen(app), { timeout: 15_000 })
		.toContainEqual({ name: 'sync-complete', detail: { synced: 2, failed: 0 } });
	expect(await queue(app)).toEqual([]);
	const atoms = await app.evaluate(async () => (await fetch('/api/v1/atoms?offset=0')).json());
	const languages = atoms.items.map((atom: Atom) => atom.capture_language);
	expect(languages.filter((language: string) => language === 'da').length).toBeGreaterThan(1);
});

/** Another address makes the same worker a new one, as a release does. */
const release = (page: Page) =>
	page.evaluate(async () => {
		// An extra cache stands in for one left by an earlier release. With it there are at least
		// two, so the test that waits for a single cache passes only after leftovers have been
		// removed.
		await caches.open('quillora-before');
		await navigator.serviceWorker.register('/service-worker.js?next', { scope: '/' });
	});

test('an update waits until nobody types or calls, then reloads the page once', async ({ app }) => {
	await openWithWorker(app, '/help');
	await app.getByRole('button', { name: 'Send feedback or report an issue' }).first().click();
	const report = app.getByRole('dialog').getByRole('textbox');
	await report.fill('The lighthouse is dark');
	// Counting starts after the page has loaded, so a later load event means a reload.
	let loads = 0;
	app.on('load', () => loads++);
	await release(app);
	await expect.poll(() => app.evaluate(() => caches.keys())).toHaveLength(1);
	await app.waitForTimeout(500);
	// The call is marked as active before the text is emptied. In the other order there would be a
	// moment with neither text nor call, and the reload could come too early.
	await app.evaluate(() => Object.assign(window, { __qlCallActive: true }));
	await report.fill('');
	await app.waitForTimeout(500);
	expect(loads).toBe(0);

	await app.evaluate(() => {
		// The flag is cleared before the event goes out, so a listener that checks it finds the
		// call over.
		Object.assign(window, { __qlCallActive: false });
		dispatchEvent(new Event('ql-call-ended'));
	});
	await expect.poll(() => loads).toBe(1);
});

async function push(context: BrowserContext, page: Page, data: string) {
	const browser = await context.newCDPSession(page);
	// The listener is attached before the domain is enabled, because enabling it reports the
	// registrations that already exist. An update with an empty list is passed over, and the first
	// registration found supplies the id that the delivery needs.
	const registrationId = new Promise<string>((resolve) =>
		browser.on('ServiceWorker.workerRegistrationUpdated', ({ registrations }) => {
			if (registrations[0]) resolve(registrations[0].registrationId);
		})
	);
	await browser.send('ServiceWorker.enable');
	const { origin } = new URL(page.url());
	await browser.send('ServiceWorker.deliverPushMessage', {
		origin,
		registrationId: await registrationId,
		data
	});
}

const notifications = (page: Page) =>
	page.evaluate(async () => {
		const registration = await navigator.serviceWorker.ready;
		return (await registration.getNotifications()).map(({ title, body, tag }) => [
			title,
			body,
			tag
		]);
	});

test('a push shows a notification, and one window answers the click', async ({ page, context }) => {
	await context.grantPermissions(['notifications']);
	await openWithWorker(page, '/login');
	// There is no body in this message, so the text expected in the notification is a fallback.
	const done = JSON.stringify({ title: 'Done', data: { url: '/help', notification_id: 7 } });
	// The debugging protocol drops a push that comes before the worker is up
	await expect(async () => {
		// A message that cannot be parsed must not stop the one after it. The block may run
		// several times, yet a single entry is expected, which holds as long as notifications with
		// the same tag replace each other.
		await push(context, page, 'not JSON');
		await push(context, page, done);
		await expect
			.poll(() => notifications(page), { timeout: 2000 })
			.toEqual([['Done', 'You have a new notification', 'quillora-notification']]);
	}).toPass();

	// A second window is open on another page, so the click has more than one window that could
	// answer it.
	const help = await context.newPage();
	await help.goto('/forgot-password');
	// Playwright has no way to click a system notification, so the event is built and dispatched
	// inside the worker. The cast supplies the worker's globals, which the types for window code
	// lack.
	await context.serviceWorkers()[0]!.evaluate(async () => {
		const worker = self as unknown as {
			registration: ServiceWorkerRegistration;
			NotificationEvent: new (type: string, init: object) => Event;
		};
		const [notification] = await worker.registration.getNotifications();
		self.dispatchEvent(new worker.NotificationEvent('notificationclick', { notification }));
	});
	// The lists of both windows are joined, so a click answered by both would give two entries and
	// miss the expected length of one.
	const clicks = async () => [...(await seen(page)), ...(await seen(help))];
	await expect.poll(clicks).toHaveLength(1);
	expect((await clicks())[0]).toMatchObject({
		name: 'notification-clicked',
		detail: { notification_id: 7, url: '/help', action: null }
	});
	expect(await notifications(page)).toEqual([]);
});

test('without a network the login page says so, not that the backend is in trouble', async ({
	page,
	context
}) => {
	// The worker has to be in control before the network goes, because it can answer an API
	// request with a 503 of its own, and the page must not mistake that for a backend error.
	await openWithWorker(page, '/login');
	await context.setOffline(true);
	await page.getByLabel('Username').fill('anna');
	await page.getByLabel('Password', { exact: true }).fill('Quillora1');
	await page.getByRole('button', { name: 'Sign in' }).click();
	await expect(page.getByRole('alert')).toContainText("Can't reach Quillora.");
});
