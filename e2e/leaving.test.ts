/*
 * Checks what happens when a page is about to be left: by a new release, during a call, in the
 * middle of a recording or by a plain reload. `release` imitates a deployment by intercepting
 * requests and marks the open window, and `isOldPage` looks for that mark to tell a move inside
 * the app from a full load. The mark exists only after `release`, so that has to come first.
 */
import type { Page } from '@playwright/test';
import { findChromium } from '../scripts/chromium.js';
import { expect, test } from './test.ts';

test.use({
	launchOptions: {
		executablePath: findChromium(),
		args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream']
	}
});

const button = (page: Page, name: string) => page.getByRole('button', { name });

/** As a release does it: another version, and the pages of the old one are gone. */
async function release(page: Page) {
	// Before that, the page's own modules would be gone
	await page.getByRole('link', { name: 'Flow', exact: true }).waitFor();
	let isNewPage = false;
	// Turns true with the first navigation after the release and stays so. Until then the old page
	// gets 404 for its route modules; the page loaded next gets the real ones.
	page.on('request', (request) => (isNewPage ||= request.isNavigationRequest()));
	await page.route('**/_app/version.json', (route) => route.fulfill({ json: { version: 'new' } }));
	await page.route('**/_app/immutable/nodes/*.js', (route) =>
		isNewPage ? route.continue() : route.fulfill({ status: 404 })
	);
	await page.evaluate(() => {
		// A full load starts with a new `window` and loses this mark, while a change of route
		// keeps it.
		Object.assign(window, { isOldPage: true });
		// The framework looks for a new version whenever somebody returns to the tab
		dispatchEvent(new Event('focus'));
	});
}
const isOldPage = (page: Page) => page.evaluate(() => 'isOldPage' in window);

test('after a release the first click loads the new version, and arrives', async ({ app }) => {
	await app.goto('/help');
	await release(app);
	const link = app.getByRole('link', { name: 'Flow', exact: true });
	// Hovering may fetch modules ahead of the click, and these are gone by now. The pause shows
	// that such a miss alone does not reload the page; only the click may.
	const missing = app.waitForResponse('**/_app/immutable/nodes/*.js');
	await link.hover();
	await missing;
	await app.waitForTimeout(500);
	expect(await isOldPage(app)).toBe(true);
	await link.click();
	await expect(app.getByRole('heading', { name: 'Flow', exact: true })).toBeVisible();
	expect(await isOldPage(app)).toBe(false);
});

test('a release ends no call; the click that met it is followed afterwards', async ({ app }) => {
	await app.goto('/help');
	// This flag tells the app that a call is running, so the test needs no real one.
	await app.evaluate(() => Object.assign(window, { __qlCallActive: true }));
	await release(app);
	await app.getByRole('link', { name: 'Flow', exact: true }).click();
	await expect(app.getByRole('heading', { name: 'This page opens in a moment.' })).toBeVisible();
	// The router knows no such page, and would leave this one for it
	await app.evaluate(() => {
		// A link made by hand to an address outside the router would normally load a new document
		// and end the call.
		const link = Object.assign(document.createElement('a'), { href: '/about', textContent: 'x' });
		document.querySelector('main')!.append(link);
		link.click();
	});
	await expect(app.getByText('This link would end your call')).toBeVisible();
	expect(await isOldPage(app)).toBe(true);

	await app.evaluate(() => {
		// The flag has to fall before the event goes out, because listeners run during
		// `dispatchEvent` and would still find a call.
		Object.assign(window, { __qlCallActive: false });
		dispatchEvent(new Event('ql-call-ended'));
	});
	await expect(app.getByRole('heading', { name: 'Flow', exact: true })).toBeVisible();
	expect(await isOldPage(app)).toBe(false);
});

test('who leaves in the middle of a recording is asked first', async ({ page }) => {
	await page.goto('/try-it-out');
	await button(page, 'Voice Capture').click();
	await button(page, 'Start Recording').click();
	await page.getByRole('timer').getByText('1').waitFor();
	const asked = page.waitForEvent('dialog');
	// Not awaited yet: the reload waits for the question to be answered, so awaiting it here would
	// hang the test. Dismissing the question means staying.
	const leaving = page.evaluate(() => location.reload());
	const question = await asked;
	expect(question.type()).toBe('beforeunload');
	await question.dismiss();
	await leaving;
	await expect(button(page, 'Stop & Process')).toBeVisible();
});

test('a page shows while the backend is silent, and keeps what is typed', async ({ app }) => {
	// Both requests stay open for good, through every load below, so the pages have to show
	// without them.
	await app.route('**/api/v1/{notifications,users/me}', () => {});
	await app.goto('/user-profile');
	await expect(app.getByRole('heading', { name: 'Your Profile' })).toBeVisible();
	await app.goto('/help');
	const message = app.getByRole('textbox', { name: 'Message' });
	await message.fill('The lighthouse is dark');
	await app.reload();
	await expect(message).toHaveValue('The lighthouse is dark');
	// An emptied field is a draft too. The old text must not come back.
	await message.fill('');
	await app.reload();
	await expect(message).toHaveValue('');
});
