import { expect, test, vi } from 'vitest';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { installFakeShell } from '../../native/testing.ts';
import { json, tokenFor } from '../../testing.ts';

const shell = installFakeShell({
	'CallRing.consumePending': { callId: '17', action: 'decline' }
});

test('what was pressed on the notification happens, and the phone stops ringing', async () => {
	const request = vi.fn(async (address: string, _options?: RequestInit) => {
		const id = Number(/calls\/(\d+)$/.exec(address)?.[1]);
		return json(id ? { id, status: 'ringing', is_caller: false } : {});
	});
	vi.stubGlobal('fetch', request);
	authStore.signIn({ access_token: tokenFor('1') });
	const hangUps = () =>
		request.mock.calls
			.filter(([address]) => address.endsWith('/hangup'))
			.map(([address, options]) => [address, JSON.parse(String(options?.body)).reason]);

	const { callService } = await import('../call-service.svelte.ts');
	const { initNativeCallRing } = await import('./call-ring.svelte.ts');
	await initNativeCallRing();
	expect(hangUps()).toEqual([['/api/v1/calls/17/hangup', 'declined_from_notification']]);
	expect(callService.activeCall).toBeNull();

	await callService.incoming.announced(18);
	expect(callService.isRinging).toBe(true);
	await Promise.resolve();
	expect(shell.callsOf('CallRing.stopRing')).toEqual([]);
	const answer = vi.spyOn(callService, 'answerCall').mockResolvedValue();
	shell.raise('CallRing.callAction', { callId: 18, action: 'answer' });
	await vi.waitFor(() => expect(answer).toHaveBeenCalledWith(18));
	await callService.hangUp();
	await vi.waitFor(() => expect(shell.callsOf('CallRing.stopRing')).toHaveLength(1));
});
