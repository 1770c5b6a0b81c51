import { expect, test, vi } from 'vitest';
import { ApiError, ConnectionError, UNREACHABLE } from '#lib/api/refusal.ts';
import { PasswordChange } from './password-change.svelte.ts';

function typed(values: Partial<PasswordChange>, request = vi.fn(async () => {}), signedIn = true) {
	const change = new PasswordChange(request, async () => signedIn);
	return { request, change: Object.assign(change, values) };
}

const good = { current: ' Old12345', wanted: ' Evening8 ', repeated: ' Evening8 ' };

test('passwords are sent as they were typed', async () => {
	const { change, request } = typed(good);
	expect(await change.submit()).toBe(true);
	expect(request).toHaveBeenCalledExactlyOnceWith(good.current, good.wanted);
});

test.each([
	['nothing', { current: '', wanted: '', repeated: '' }, 'Enter your current password', false],
	[
		'a weak password',
		{ ...good, wanted: 'evening' },
		'Password needs at least 8 characters, one uppercase letter (A–Z) and one number (0–9).',
		true
	],
	['another repeat', { ...good, repeated: 'Evening8' }, 'New passwords do not match', false]
])('%s is not sent', async (_, values, fieldError, showRuleErrors) => {
	const { change, request } = typed(values);
	expect(await change.submit()).toBe(false);
	expect(change).toMatchObject({ fieldError, showRuleErrors, submitting: false });
	expect(request).not.toHaveBeenCalled();
});

const tooMany = 'Too many attempts. Please wait a minute and try again.';

test.each([
	[
		'a 401',
		new ApiError('No', 401),
		{ fieldError: 'Current password is incorrect', formError: '' }
	],
	['a 429', new ApiError('No', 429), { fieldError: '', formError: tooMany }],
	['a refusal', new ApiError('Used before', 422), { formError: 'Used before' }],
	['no connection', new ConnectionError(), { formError: UNREACHABLE }]
])('%s leaves the passwords and says why', async (_, failure, errors) => {
	const { change } = typed(good, vi.fn().mockRejectedValue(failure));
	expect(await change.submit()).toBe(false);
	expect(change).toMatchObject({ ...good, ...errors, submitting: false });
});

test('a lost answer whose change has ended the sign-in counts as a success', async () => {
	const { change } = typed(good, vi.fn().mockRejectedValue(new ConnectionError()), false);
	expect(await change.submit()).toBe(true);
});
