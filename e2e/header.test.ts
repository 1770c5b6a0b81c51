import type { Page, Route } from '@playwright/test';
import { expect, test } from './test.ts';

const searchBox = (app: Page) => app.getByRole('combobox', { name: 'Search your mind' });

test('something is found and opened by keyboard alone', async ({ app }) => {
	const asked: string[] = [];
	app.on('request', (request) => {
		const { pathname, search } = new URL(request.url());
		if (pathname === '/api/v1/search/') asked.push(search);
	});
	await app.goto('/tasks');
	await searchBox(app).pressSequentially('anna');
	const found = app.getByRole('option', { name: 'Anna Berg' });
	await expect(found).toBeVisible();
	expect(asked).toEqual(['?q=anna&limit=10']);
	await app.keyboard.press('Enter');
	await expect(app).toHaveURL('/tasks');

	await app.keyboard.press('ArrowDown');
	await expect(found).toHaveAttribute('aria-selected', 'true');
	await app.keyboard.press('Enter');
	await expect(app).toHaveURL('/contacts');
});

test('an overtaken answer never shows, nor reopens a closed list', async ({ app }) => {
	const held: Route[] = [];
	await app.route(/q=slow/, (route) => void held.push(route));
	await app.goto('/tasks');
	const box = searchBox(app);

	async function typeSlow() {
		const asked = app.waitForRequest(/q=slow/);
		await box.fill('slow');
		await asked;
	}
	async function answerLate() {
		const result = { id: 'atom_1', type: 'atom', title: 'Too late', content: '', metadata: {} };
		await held.shift()!.fulfill({ json: { results: [result], total_results: 1 } });
		await app.waitForTimeout(200);
		await expect(app.getByText('Too late')).toHaveCount(0);
	}

	await typeSlow();
	await box.fill('nothing like this');
	await expect(app.getByText('No results found for "nothing like this"')).toBeVisible();
	await answerLate();

	await typeSlow();
	await box.press('Escape');
	await answerLate();
	await expect(box).toHaveAttribute('aria-expanded', 'false');
});

test('a refused report keeps its text, and is thanked for once it is sent', async ({ app }) => {
	await app.goto('/tasks?token=secret');
	await app.getByRole('button', { name: 'Send feedback or report an issue' }).click();
	const sheet = app.getByRole('dialog', { name: 'Send feedback' });
	const field = sheet.getByRole('textbox');
	await expect(field).toBeFocused();
	await expect(sheet.getByRole('button', { name: 'Send' })).toBeDisabled();

	await app.route('**/api/v1/feedback', (route) => route.fulfill({ status: 502, body: 'broken' }));
	await sheet.getByText('I have a suggestion').click();
	await field.fill('  Bigger letters  ');
	await field.press('Control+Enter');
	await expect(sheet.getByRole('alert')).toHaveText('Could not send your feedback.');
	await app.reload();
	await expect(field).toHaveValue('  Bigger letters  ');

	await app.unroute('**/api/v1/feedback');
	const sent = app.waitForRequest('**/api/v1/feedback');
	await sheet.getByRole('button', { name: 'Send' }).click();
	const report = (await sent).postDataJSON();
	expect(report).toMatchObject({ kind: 'suggestion', message: 'Bigger letters' });
	expect(report.page_url).toMatch(/\/tasks\?token=$/);
	await expect(app.getByText('Suggestion sent, thank you!')).toBeVisible();
	await expect(sheet).toHaveCount(0);
	await app.reload();
	await app.getByRole('button', { name: 'Send feedback or report an issue' }).click();
	await expect(field).toHaveValue('');
});

test('the banner says that the backend is away, until it is back', async ({ app }) => {
	let status = 503;
	await app.route('**/health', (route) => route.fulfill({ status, body: '' }));
	const checked = app.waitForResponse('**/health');
	await app.goto('/tasks');
	await checked;
	const banner = app.getByRole('alert').filter({ hasText: 'Cannot connect to server' });
	const retry = app.getByRole('button', { name: 'Retry' });
	await expect(banner).toHaveCount(0);

	await app.evaluate(() => window.dispatchEvent(new Event('online')));
	await expect(banner).toBeVisible();
	await retry.click();
	await expect(banner).toBeVisible();

	await app.setViewportSize({ width: 390, height: 800 });
	await app.getByRole('button', { name: 'Open menu' }).click();
	await app.getByRole('button', { name: 'Close menu' }).click();
	await expect(app.getByRole('dialog')).toHaveCount(0);
	status = 200;
	await retry.click();
	await expect(banner).toHaveCount(0);
});

test('one question a day: first notifications, later an experiment', async ({ app }) => {
	await app.evaluate(() => {
		localStorage.removeItem('push_prompt_settled');
		localStorage.removeItem('ql_dismissed_experiments');
	});
	await app.goto('/tasks');
	const card = app.getByRole('region', { name: 'Let your phone ring when someone calls you' });
	await expect(card).toBeVisible();
	// It covers neither search nor heading
	await searchBox(app).click();
	await app.getByRole('heading', { name: 'Tasks' }).click();
	await card.getByRole('button', { name: 'Not Now' }).click();
	await expect(card).toHaveCount(0);

	const offer = app.getByRole('button', { name: 'Try it' });
	await app.reload();
	await app.waitForTimeout(2500);
	await expect(offer).toHaveCount(0);
	await app.clock.setSystemTime(Date.now() + 86_400_000);
	await app.reload();
	await offer.click();
	await expect(app).toHaveURL('/settings');
	await expect(card).toHaveCount(0);
	expect(await app.evaluate(() => localStorage.getItem('ql_dismissed_experiments'))).toBe(
		'["calls"]'
	);
});

test('who answered in onboarding is not asked about notifications again', async ({ app }) => {
	await app.evaluate(() => localStorage.removeItem('push_prompt_settled'));
	const open = (url: string) =>
		app.evaluate((url) => {
			const detail = { url };
			window.dispatchEvent(new CustomEvent('notification-clicked', { detail }));
		}, url);
	const card = app.getByRole('region', { name: 'Let your phone ring when someone calls you' });
	await app.goto('/tasks');
	await expect(card).toBeVisible();
	await open('/onboarding');
	await expect(card).toHaveCount(0);

	await app.evaluate(() => localStorage.setItem('push_prompt_settled', 'true'));
	await open('/tasks');
	await expect(app.getByRole('heading', { name: 'Tasks' })).toBeVisible();
	await app.waitForTimeout(2500);
	await expect(card).toHaveCount(0);
});

test('a clicked notification is read, and opens its page', async ({ app, request }) => {
	await app.goto('/tasks');
	await expect(app.getByRole('heading', { name: 'Tasks' })).toBeVisible();
	const headers = await app.evaluate(() => ({
		Authorization: `Bearer ${JSON.parse(localStorage.getItem('auth')!).token}`
	}));
	const list = async () => (await request.get('/api/v1/notifications', { headers })).json();
	const [{ id, read }] = await list();
	expect(read).toBe(false);

	await app.evaluate((notification_id) => {
		const detail = { notification_id, url: '/flow', action: null };
		window.dispatchEvent(new CustomEvent('notification-clicked', { detail }));
	}, id);
	await expect(app).toHaveURL('/flow');
	await expect.poll(list).toMatchObject([{ id, read: true }]);
});
