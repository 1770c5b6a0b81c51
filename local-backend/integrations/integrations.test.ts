// @vitest-environment node
import { expect, test } from 'vitest';
import { backend } from '../app.ts';
import { freshPerson } from '../test-person.ts';

type Person = Awaited<ReturnType<typeof freshPerson>>;

/** Presses a button on a provider's page, and answers where it leads. */
async function answerConsent(address: string, answer: string, ticked: string[] = []): Promise<URL> {
	// Each box repeats the field "ticked", as a browser's form does, because the page's handler
	// collects them with getAll.
	const body = new URLSearchParams([['answer', answer], ...ticked.map((box) => ['ticked', box])]);
	const response = await backend.request(address, { method: 'POST', body });
	// The redirect is not followed, so its target can be read here. A round that has ended answers
	// a page without Location, and then new URL throws and fails the test.
	return new URL(response.headers.get('Location')!);
}

const redirect = 'redirect_uri=http://localhost/settings/calendar/callback';

/**
 * Every call opens a new round, so an answer given to one address says nothing about the next.
 */
async function consentPage(person: Person): Promise<string> {
	const answer = await person.ask('GET', `/api/v1/calendar/google/authorize?${redirect}`);
	return answer.body.auth_url;
}

test('a consent belongs to one person, works once, and leads only back to the app', async () => {
	const person = await freshPerson();
	const stranger = await freshPerson();
	const elsewhere = 'redirect_uri=https://elsewhere.test/settings/calendar/callback';
	expect((await person.ask('GET', `/api/v1/calendar/google/authorize?${elsewhere}`)).status).toBe(
		400
	);

	// A denial ends the round and comes back with an error in place of a code.
	const denied = await answerConsent(await consentPage(person), 'deny');
	expect(denied.searchParams.get('error')).toBe('access_denied');

	const back = await answerConsent(await consentPage(person), 'allow', ['calendars']);
	expect(back.href).toContain('http://localhost/settings/calendar/callback?code=');
	// back.search begins with its own question mark and carries code and state, so the redirect is
	// joined on with "&".
	const finish = (by: Person, provider = 'google') =>
		by.ask('GET', `/api/v1/calendar/${provider}/callback${back.search}&${redirect}`);
	// The order matters: a refused attempt must leave the round alone, so the stranger and the
	// wrong provider come first. The rightful attempt then succeeds and uses the round up, which
	// the last line proves.
	expect((await finish(stranger)).status).toBe(400);
	expect((await finish(person, 'microsoft')).status).toBe(400);
	expect((await finish(person)).status).toBe(200);
	expect((await finish(person)).status).toBe(400);
});

test.each([
	['ftp://example.com/a.ics', 422],
	['football', 422],
	[' ', 422],
	['https://example.com/feeds/football%20matches.ics', 'football matches'],
	['webcal://example.com', 'example.com'],
	// No text in any encoding
	['https://example.com/%ff.ics', '%ff']
])('the public calendar at "%s" is %s', async (url, expected) => {
	const person = await freshPerson();
	const subscribe = () => person.ask('POST', '/api/v1/calendar/public/subscribe', { url });
	const { status, body } = await subscribe();
	// A number in the table is the status of a refusal, a text is the name that the calendar gets.
	if (typeof expected === 'number') {
		expect(status).toBe(expected);
		expect(body.detail).toEqual(expect.any(String));
		return;
	}
	expect(body.summary).toBe(expected);
	// Subscribing to the same address again has to answer the calendar that is already there.
	expect((await subscribe()).body.id).toBe(body.id);
});

test('whoever has no installation of their own joins that of a colleague', async () => {
	const person = await freshPerson();
	// Runs the whole authorization each time, since the first attempt uses up its code although it
	// ends in 404.
	const link = async () => {
		const { body } = await person.ask('GET', '/api/v1/github/authorize');
		const back = await answerConsent(body.authorize_url, 'allow');
		const answer = Object.fromEntries(back.searchParams);
		return person.ask('POST', '/api/v1/github/link', answer);
	};
	expect((await link()).status).toBe(404);
	// Sharing the organisations is what lets the link find the colleague's installation.
	const colleague = await freshPerson({ organizations: person.organizations });
	const { body } = await colleague.ask('GET', '/api/v1/github/install');
	const repository = 'northwind-studio/menu-printer';
	const back = await answerConsent(body.install_url, 'allow', [repository]);
	await colleague.ask('GET', `/api/v1/github/callback${back.search}`);
	// The list must have exactly this one entry: the single box that the colleague ticked, not all
	// samples.
	expect((await link()).body.repositories).toMatchObject([{ full_name: repository }]);
});
