import { afterEach, expect, test, vi } from 'vitest';
import { requestPasswordReset, verifyEmail } from './requests.ts';

afterEach(() => vi.restoreAllMocks());

const answer = (body: string, status: number) =>
	vi.spyOn(window, 'fetch').mockResolvedValue(new Response(body, { status }));

test('an address is sent without its blanks and capitals, and an empty answer will do', async () => {
	const fetch = answer('', 200);
	await requestPasswordReset(' Anna@Quillora.test ');
	expect(fetch.mock.calls[0]![1]!.body).toBe('{"email":"anna@quillora.test"}');
});

test.each([
	['{"detail":"Welcome","message":"x"}', 200, 'Welcome'],
	['{"message":"Done"}', 200, 'Done'],
	['', 200, ''],
	['{"detail":"Used"}', 401, { message: 'Used' }],
	['{"detail":[{"msg":"field required"}]}', 422, { message: 'Email verification failed.' }],
	['<html>', 502, { message: 'Email verification failed.' }]
])('a verification answered with %s (%i)', async (body, status, outcome) => {
	answer(body, status);
	const answered = await verifyEmail('t1').catch(({ message }) => ({ message }));
	expect(answered).toEqual(outcome);
});
