import { beforeEach, expect, test, vi } from 'vitest';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { installFakeShell } from '../../native/testing.ts';
import { json, tokenFor } from '../../testing.ts';

const shell = installFakeShell({ 'CallKitVoip.attach': { token: 'voip-1' } }, 'ios');
const request = vi.fn(async (address: string, _options?: RequestInit) => {
	const id = Number(/calls\/(\d+)$/.exec(address)?.[1]);
	return json(id ? { id, status: 'ringing', is_caller: false } : {});
});
vi.stubGlobal('fetch', request);

const { callService } = await import('../call-service.svelte.ts');
const { callKitRinging, initCallKit } = await import('./call-kit.svelte.ts');
await initCallKit();

const sentTo = (path: string) =>
	request.mock.calls
		.filter(([address]) => address === path)
		.map(([, options]) => JSON.parse(String(options?.body)));

beforeEach(async () => {
	authStore.clearAuth();
	callKitRinging.ids = new Set();
	await vi.waitFor(() => expect(callService.activeCall).toBeNull());
	shell.calls.length = 0;
	request.mockClear();
});

/** The phone rings for a call, which the app takes up. */
async function ring(id: number) {
	authStore.signIn({ access_token: tokenFor('1') });
	shell.raise('CallKitVoip.incomingCall', { callId: String(id) });
	await vi.waitFor(() => expect(callService.activeCall?.id).toBe(id));
}

test('whoever signs in later is rung on this phone too', async () => {
	authStore.signIn({ access_token: tokenFor('2') });
	await vi.waitFor(() =>
		expect(sentTo('/api/v1/push/subscribe-native')).toMatchObject([
			{ device_token: 'voip-1', platform: 'ios', token_type: 'voip' }
		])
	);
});

test('a ring on the phone’s screen is known to the app, one for no call isn’t', async () => {
	for (const callId of ['0', '-3', '1.5', 'abc', null])
		shell.raise('CallKitVoip.incomingCall', { callId });
	await ring(17);
	expect([...callKitRinging.ids]).toEqual([17]);
});

test('declining a second call on the phone’s screen leaves the first alone', async () => {
	await ring(17);
	shell.raise('CallKitVoip.endCall', { callId: '18' });
	await vi.waitFor(() => expect(sentTo('/api/v1/calls/18/hangup')).toHaveLength(1));
	expect(callService.activeCall?.id).toBe(17);
	shell.raise('CallKitVoip.endCall', { callId: 'unknown' });
	await vi.waitFor(() => expect(callService.activeCall).toBeNull());
	expect(shell.callsOf('CallKitVoip.endCall')).toMatchObject([{ callId: '17', remote: true }]);
});

test('the phone’s mute button goes by the microphone itself', async () => {
	await ring(17);
	const toggle = vi.spyOn(callService, 'toggleMicMute').mockResolvedValue();
	callService.media.microphone.sync(false);
	shell.raise('CallKitVoip.setMuted', { muted: true });
	shell.raise('CallKitVoip.setMuted', { muted: false });
	await vi.waitFor(() => expect(toggle).toHaveBeenCalledOnce());
	toggle.mockRestore();
});

test('an answer that fails ends the phone’s screen and the call', async () => {
	await ring(17);
	const answer = vi.spyOn(callService, 'answerCall').mockRejectedValue(new Error('no sound'));
	shell.raise('CallKitVoip.answerCall', { callId: 17 });
	await vi.waitFor(() => expect(sentTo('/api/v1/calls/17/hangup')).toHaveLength(1));
	expect(shell.callsOf('CallKitVoip.endCall')).toMatchObject([{ callId: '17', remote: true }]);
	expect(shell.callsOf('CallKitVoip.reportConnected')).toEqual([]);
	answer.mockRestore();
});
