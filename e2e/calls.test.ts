import type { Page } from '@playwright/test';
import { addPerson, expect, headersOf, signIn, test, type TestPerson } from './test.ts';

test.use({
	permissions: ['microphone', 'camera']
});

/** Answers how to send requests in that person's name. */
async function switchCallsOn(page: Page, person: TestPerson) {
	const headers = await headersOf(page.request, person);
	const send = (method: string, address: string, data: object) =>
		page.request.fetch(address, { method, data, headers });
	await send('PATCH', '/api/v1/users/me/experiments/calls', { enabled: true });
	return send;
}

/** The page asks for news every few seconds; its clock jumps to the next time. */
const askNow = (page: Page) => page.clock.fastForward(5000);

async function openContacts(page: Page) {
	await page.clock.install();
	await page.goto('/contacts');
	await expect(page.getByRole('button', { name: /^Call / }).first()).toBeVisible();
}

type Diagnosed = { __qlCall: { getCallStats(): { inbound?: { packetsReceived: number } }[] } };

/** How much sound has arrived from the other side so far. */
async function soundIn(page: Page) {
	await askNow(page);
	return page.evaluate(
		() => (window as unknown as Diagnosed).__qlCall.getCallStats().at(-1)?.inbound?.packetsReceived
	);
}

test('two people call each other, and the call survives what happens to it', async ({
	app: ann,
	person,
	browser,
	request
}) => {
	const bo = await addPerson(request, { first_name: 'Bo', last_name: 'Call' });
	const asAnn = await switchCallsOn(ann, person);
	await asAnn('POST', '/api/v1/contacts', {
		name: 'Bo Call',
		email: `${bo.username}@quillora.test`
	});
	const permissions = ['microphone', 'camera'];
	const boPage = await browser.newPage({ permissions });
	await switchCallsOn(boPage, bo);
	await signIn(boPage, bo);
	await Promise.all([ann, boPage].map(openContacts));

	// Declined
	await ann.getByRole('button', { name: 'Call Bo Call' }).click();
	await expect(ann.getByText('Ringing…')).toBeVisible();
	await askNow(boPage);
	await expect(boPage.getByText('Incoming call')).toBeVisible();
	await boPage.getByRole('button', { name: 'Decline' }).click();
	await askNow(ann);
	await expect(ann.getByText('Call declined.')).toBeVisible();
	await ann.getByRole('button', { name: 'Close' }).click();
	const notNow = boPage.getByRole('button', { name: 'Not now' });
	await notNow.click();

	// Answered
	await ann.getByRole('button', { name: 'Call Bo Call' }).click();
	await expect(ann.getByText('Ringing…')).toBeVisible();
	await askNow(boPage);
	await boPage.getByRole('button', { name: 'Answer' }).click();
	for (const page of [ann, boPage]) {
		await expect(page.getByText(/· \d:\d\d/)).toBeVisible();
		await expect.poll(() => soundIn(page), { timeout: 15_000 }).toBeGreaterThan(50);
	}

	// Seen
	await ann.getByRole('button', { name: 'Video off' }).click();
	await expect(boPage.locator('[data-call-stage] video')).toBeVisible();
	await ann.getByRole('button', { name: 'Video on' }).click();
	await expect(boPage.locator('[data-call-stage] video')).toHaveCount(0);

	// Minimised, muted, reloaded
	await boPage.getByRole('button', { name: 'Minimise call' }).click();
	const small = boPage.getByRole('button', { name: 'Return to call' });
	await small.hover();
	await boPage.mouse.down();
	await boPage.mouse.move(0, 0);
	await boPage.mouse.up();
	expect(await small.boundingBox()).toMatchObject({ x: 12, y: 12 });
	await small.click();
	await boPage.getByRole('button', { name: 'Mute' }).click();
	await expect(boPage.getByRole('button', { name: 'Muted' })).toBeVisible();
	await boPage.reload();
	await expect(boPage.getByRole('button', { name: 'Muted' })).toBeVisible({ timeout: 15_000 });
	await expect(boPage.getByText(/· \d:\d\d/)).toBeVisible();
	await boPage.reload();
	await boPage.getByRole('button', { name: 'Rejoin this call' }).click();
	await expect(boPage.getByText('Picked up here')).toBeVisible();

	// Taken to another device
	const laptop = await browser.newPage({ permissions });
	await signIn(laptop, bo);
	await openContacts(laptop);
	await askNow(laptop);
	await laptop.getByRole('button', { name: 'Continue this call here' }).click();
	await expect(boPage.getByText('Call continued on your other device.')).toBeVisible();

	// Signing out ends it for both
	await laptop.getByRole('button', { name: 'Minimise call' }).click();
	await laptop.getByRole('button', { name: 'Log out' }).first().click();
	await expect(ann.locator('[data-call-screen]')).toHaveCount(0);
	await boPage.close();
	await laptop.close();
});
