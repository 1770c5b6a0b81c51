import { expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import { Acceptance } from './acceptance.svelte.ts';

const usedUp = new ApiError('This invitation has already been used.', 410);

test.each<[string, Error[], boolean]>([
	['after a lost answer', [new ConnectionError(), usedUp], true],
	['at once', [usedUp, usedUp], false],
	['after a refusal', [new ApiError('That username is taken', 422), usedUp], false]
])('an invitation that is used up %s was accepted: %s', async (_, failures, accepted) => {
	const send = vi.fn();
	for (const failure of failures) send.mockRejectedValueOnce(failure);
	let acceptance!: Acceptance;
	$effect.root(() => void (acceptance = new Acceptance('token', send)));
	await acceptance.accept();
	await acceptance.accept();
	expect(acceptance.accepted).toBe(accepted);
	expect(acceptance.error).toBe(accepted ? undefined : usedUp.message);
});
