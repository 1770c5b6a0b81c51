import { expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { PasswordReset } from './password-reset.svelte.ts';

function typed(password: string, confirmation: string, send = vi.fn(async () => {})) {
	const reset = new PasswordReset('t1', send);
	Object.assign(reset, { typed: password, confirmation });
	return { reset, send };
}

test('only a sound and confirmed password is sent, without outer blanks', async () => {
	const weak = typed('abcdefgh', 'other');
	await weak.reset.submit();
	expect(weak.reset.passwordError).toMatch(/one uppercase letter .* and one number/);
	expect(weak.reset.confirmError).toBe('');
	const slip = typed('Morning7', 'Morning8');
	await slip.reset.submit();
	expect(slip.reset.confirmError).toBe('Passwords do not match');
	for (const { send } of [weak, slip]) expect(send).not.toHaveBeenCalled();

	const sound = typed(' Morning7', 'Morning7 ');
	await sound.reset.submit();
	expect(sound.send).toHaveBeenCalledWith('t1', 'Morning7');
	expect(sound.reset.stage).toBe('success');
});

test.each([
	[new ApiError('Invalid Token', 400), /has expired or has already been used/, true],
	[new ApiError('Used before', 400), /^Used before$/, false],
	[new ApiError('token', 429), /^Too many attempts/, false],
	[new ApiError('Token service down', 500), /^Token service down$/, false],
	[new ConnectionError(), /^Can't reach Quillora/, false],
	[new Error(''), /^Failed to reset password/, false]
])('failure %#', async (failure, text, expired) => {
	const { reset } = typed('Morning7', 'Morning7', vi.fn().mockRejectedValue(failure));
	await reset.submit();
	expect(reset.error).toMatch(text);
	expect(reset).toMatchObject({ stage: 'form', expired, typed: 'Morning7' });
});
