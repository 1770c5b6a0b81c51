import { afterEach, expect, test, vi } from 'vitest';
import { downloadContractPdf, listContracts, uploadContract } from './contract-requests.ts';
import { createContractEditorFromMeeting, submitContractAudioAnswer } from './meeting-contracts.ts';

afterEach(() => vi.restoreAllMocks());

const answer = (body: string, status = 200) =>
	vi.spyOn(window, 'fetch').mockResolvedValue(new Response(body, { status }));

test.each([
	[undefined, ''],
	[{ is_archived: false, page: 0, search: '' }, '?is_archived=false'],
	[
		{ meeting_id: 3, search: ' a&b', status: 'draft', page_size: 20, page: 2 },
		'?page=2&page_size=20&status=draft&search=+a%26b&meeting_id=3'
	]
])('a list of %j asks for "%s"', async (options, query) => {
	const fetch = answer('{}');
	await listContracts(options);
	expect(String(fetch.mock.calls[0]![0])).toMatch(
		new RegExp(`/contracts/${RegExp.escape(query)}$`)
	);
});

test('an upload sends the title as it was typed, and none when it is empty', async () => {
	const file = new File(['x'], 'a.txt');
	const sentWith = async (title: string) => {
		const fetch = answer('{"id":1}');
		await uploadContract(file, title, 'nda');
		const form = fetch.mock.lastCall![1]!.body as FormData;
		return [...form.keys()].map((key) => (key === 'file' ? key : [key, form.get(key)]));
	};
	expect(await sentWith('')).toEqual(['file', ['contract_type', 'nda']]);
	expect(await sentWith(' ')).toEqual(['file', ['title', ' '], ['contract_type', 'nda']]);
});

const refusal = (detail: unknown) => JSON.stringify({ detail });
const draft = () => createContractEditorFromMeeting(1, undefined, 'nda');
const noAgreement = { error: 'no_agreement_in_meeting', readiness: { verdict: 'thin' } };

test.each([
	[502, '<html>', () => downloadContractPdf(1), { message: 'Failed to download PDF' }],
	[422, refusal('No letters'), () => downloadContractPdf(1), { message: 'No letters' }],
	[409, '<html>', draft, { message: 'Failed to create contract: 409 - <html>' }],
	[409, refusal('x'), draft, { message: 'Failed to create contract: 409 - {"detail":"x"}' }],
	[
		409,
		refusal({ ...noAgreement, message: '', meeting_name: 'Kickoff' }),
		draft,
		{
			name: 'NoAgreementError',
			message: 'This meeting does not appear to contain an agreement.',
			readiness: noAgreement.readiness,
			meetingName: 'Kickoff'
		}
	],
	[
		500,
		'Oh',
		() => submitContractAudioAnswer(1, new Blob(['x'])),
		{ message: 'Failed to submit audio answer: 500 - Oh' }
	]
])('a refusal with %i and %s', async (status, body, request, failure) => {
	answer(body, status);
	await expect(request()).rejects.toMatchObject(failure);
});
