/*
 * Tests the fund and its import with stubbed requests, then the real preview request against a
 * stubbed fetch, and last the money format. The stubs record what is committed and what is said in
 * the chat, which is what the import tests compare.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { FundImportCandidate, OpportunityFundOverview } from '#lib/assistant/fund.ts';
import { Fund } from './fund.svelte.ts';
import { FundImport } from './fund-import.svelte.ts';
import { moneyFormat } from './money.ts';
import * as requests from './requests.ts';

vi.spyOn(console, 'warn').mockReturnValue();
afterEach(() => vi.unstubAllGlobals());

const overview = { fund: { id: 1, currency: 'USD' } } as OpportunityFundOverview;
const row = (id: string, details: Partial<FundImportCandidate> = {}): FundImportCandidate => ({
	id,
	duplicate: false,
	error: null,
	needs_confirmation: false,
	...details
});
/**
 * Only a and c are new. The others need confirmation as well, which must not bring them into the
 * overrides.
 */
const candidates = [
	row('a'),
	row('b', { duplicate: true, needs_confirmation: true }),
	row('c', { needs_confirmation: true }),
	row('d', { error: 'No date', needs_confirmation: true })
];

/**
 * The changes replace single stubs. Whoever passes another commitImport can't read its calls from
 * the one returned here.
 */
function opened(changes: Partial<typeof requests> = {}) {
	const said: string[] = [];
	const commitImport = vi.fn(async () => ({}));
	const fund = new Fund((text) => said.push(text), {
		fetchCurrentFund: async () => overview,
		previewImport: async () => ({ import_id: 3, candidates }),
		commitImport,
		...changes
	});
	return { fund, said, commitImport };
}

test('what is new is imported, and the chat hears of it though the fund can’t be read again', async () => {
	let isAway = false;
	const { fund, said, commitImport } = opened({
		fetchCurrentFund: async () => {
			if (isAway) throw new Error('Away');
			return overview;
		}
	});
	await fund.load();
	await fund.import.choose(overview, new File(['x'], 'march.CSV'));
	// From here on the reload after the import fails, and the overview from the first load has to
	// stay.
	isAway = true;
	// The first call sets busy before it waits for anything, so the second gets a count of 0 and
	// neither commits nor speaks.
	await Promise.all([fund.importTransactions(), fund.importTransactions()]);
	expect(commitImport.mock.calls).toEqual([
		[
			1,
			3,
			{
				candidate_ids: ['a', 'c'],
				overrides: [{ candidate_id: 'c', bucket_id: null, bet_id: null }]
			}
		]
	]);
	expect(said).toEqual([expect.stringMatching(/^I imported 2 opportunity fund transactions\. /)]);
	expect([fund.import.preview, fund.import.error, fund.overview]).toEqual([
		undefined,
		null,
		overview
	]);
});

test('a refused import can be tried again, and nothing is said in another person’s name', async () => {
	const answer = Promise.withResolvers<object>();
	const { fund, said } = opened({
		commitImport: vi
			.fn()
			.mockRejectedValueOnce(new Error('Busy'))
			.mockReturnValueOnce(answer.promise)
	});
	await fund.load();
	await fund.import.choose(overview, new File(['x'], 'march.csv'));
	await fund.importTransactions();
	// The preview survives the refusal with both new rows, so the next call needs no new choice of
	// file.
	expect([fund.import.error, fund.import.fresh.length]).toEqual(['Busy', 2]);
	const second = fund.importTransactions();
	// The user changes while the commit is under way, so the id taken before the wait no longer
	// matches the one after it.
	vi.spyOn(authStore, 'userId', 'get').mockReturnValue('another');
	answer.resolve({});
	await second;
	expect(said).toEqual([]);
});

const MB = 1024 * 1024;
// The limit itself still passes, and one byte more doesn't. The ending counts in either case of
// letters.
test.each([
	['a.csv', 10 * MB, null],
	['a.csv', 10 * MB + 1, 'Choose a transaction file smaller than 10 MB.'],
	['a.XLSX', 1, null],
	['csv', 1, null],
	['a.numbers', 1, 'Choose a CSV or Excel file.'],
	['csv.', 1, 'Choose a CSV or Excel file.']
])('the file %s of %s bytes', async (name, size, error) => {
	const { fund } = opened();
	const file = new File([], name);
	// Sets the size by hand, so that no file of 10 MB has to be built.
	Object.defineProperty(file, 'size', { value: size });
	await fund.import.choose(overview, file);
	expect([fund.import.error, !!fund.import.preview]).toEqual([error, error === null]);
});

/**
 * This is the text of the request, which wins over the shorter one that choose hands to #attempt.
 */
const fallback = 'Could not read that transaction file.';
// A detail that is a list gives way to the message, 181 characters are one too many, and a 502 is
// never quoted.
test.each([
	[422, { detail: 'No rows' }, 'No rows'],
	[422, { detail: [{ msg: 'No' }], message: 'Not this' }, 'Not this'],
	[422, { detail: 'x'.repeat(181) }, fallback],
	[422, { detail: '' }, fallback],
	[502, { detail: 'Bad gateway' }, fallback]
])('a %s with %o', async (status, body, text) => {
	vi.stubGlobal('fetch', async () => new Response(JSON.stringify(body), { status }));
	const upload = new FundImport();
	await upload.choose(overview, new File(['x'], 'a.csv'));
	expect(upload.error).toBe(text);
});

test('amounts are whole units, in any currency', () => {
	// 150 hundredths are 1.5, which rounds up to 2. An unknown currency leaves a bare number.
	expect(moneyFormat('USD')(150)).toBe('$2');
	expect(moneyFormat('?')(700_000)).toBe('7,000');
});
