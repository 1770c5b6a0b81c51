import { test as base, type APIRequestContext, type Page } from '@playwright/test';

export { expect } from '@playwright/test';

/*
 * A journey costs processor time, not waiting: half a second for each page it loads, and as much for
 * its person and window. So let one journey walk on in the open page by its links, as people do, and
 * meet several behaviours on its way; `goto` and `reload` are for what a fresh start shows. Wait for
 * what is to be seen, never for a time. Tables of cases belong into unit tests.
 */

/** For getting into a room, and for what comes through it: a long way on a busy machine */
export const overTheLine = { timeout: 20_000 };

export type TestPerson = { id: number; username: string; password: string };

/** A fresh person with sample records, so that tests run side by side. */
export async function addPerson(
	request: APIRequestContext,
	details: Record<string, unknown> = {}
): Promise<TestPerson> {
	return (await request.post('/local/users', { data: details })).json();
}

/** Walks through the login page. */
export async function logIn(page: Page, { username, password }: Omit<TestPerson, 'id'>) {
	await page.getByLabel('Username').fill(username);
	await page.getByLabel('Password', { exact: true }).fill(password);
	await page.getByRole('button', { name: 'Sign in' }).click();
}

/** For requests in somebody's name. */
export async function headersOf(request: APIRequestContext, person: TestPerson) {
	const { username, password } = person;
	const answer = await request.post('/api/v1/auth/login', { form: { username, password } });
	return { Authorization: `Bearer ${(await answer.json()).access_token}` };
}

/** Signs somebody in as the login page would, without walking through it. */
export async function signIn(page: Page, person: TestPerson) {
	const { Authorization } = await headersOf(page.request, person);
	await page.goto('/favicon.png');
	await page.evaluate(
		(auth) => {
			localStorage.setItem('auth', JSON.stringify(auth));
			// Otherwise an offer soon lies over the top of the page
			localStorage.setItem('push_prompt_settled', 'true');
			localStorage.setItem('ql_dismissed_experiments', '["calls","weekly-digest"]');
		},
		{ token: Authorization.replace('Bearer ', ''), user: null }
	);
}

/** The link in the latest mail to an address, as a path of this server. */
export async function mailedLink(request: APIRequestContext, email: string): Promise<string> {
	const answer = await request.get('/local/mail', { params: { to: email } });
	const { pathname, search } = new URL((await answer.json())[0].link);
	return pathname + search;
}

type Fixtures = {
	/** What is special about this test's person, such as `is_superuser` */
	details: Record<string, unknown>;
	person: TestPerson;
	/** The page with that person signed in; it shows nothing yet */
	app: Page;
};

export const test = base.extend<Fixtures>({
	details: [{}, { option: true }],
	person: async ({ request, details }, use) => {
		await use(await addPerson(request, details));
	},
	app: async ({ page, person }, use) => {
		await signIn(page, person);
		await use(page);
	}
});
