/*
 * Runs the reconnect loop and the give-up countdown on fake timers that start at 0, so recorded
 * times are plain offsets in milliseconds. Mocks stand in for the hang-up and the other callbacks,
 * and the tests check whether, when and with what they are called. The last table checks the
 * countdown's wording alone.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMediaGiveUpController, giveUpCountdownText } from './give-up.svelte.ts';
import { runReconnectLoop, type RejoinResult } from './reconnect.ts';

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

test.each([
	['joined', 'joined', [0]],
	['ended', 'ended', [0]],
	['unavailable', 'gave_up', [0]],
	['failed', 'gave_up', [0, 2000, 6000, 14_000, 22_000]]
] as const)('attempts that are %s end in %s', async (result, outcome, times) => {
	const tried: number[] = [];
	const giveUp = vi.fn(async () => {});
	const onEnded = vi.fn();
	const loop = runReconnectLoop({
		attempt: async () => {
			tried.push(Date.now());
			return result as RejoinResult;
		},
		stillWanted: () => true,
		giveUp,
		onEnded
	});
	// The loop sleeps on fake timers, so awaiting it before they have run would hang.
	await vi.runAllTimersAsync();
	expect(await loop).toBe(outcome);
	// Waits of 2, 4, 8 and 8 s lead to 22 s; one more wait of 8 s would reach the window of 30 s,
	// so the loop gives up there.
	expect(tried).toEqual(times);
	expect(giveUp).toHaveBeenCalledTimes(outcome === 'gave_up' ? 1 : 0);
	expect(onEnded).toHaveBeenCalledTimes(outcome === 'ended' ? 1 : 0);
});

test('a call that ends during an attempt is left alone', async () => {
	let wanted = true;
	const giveUp = vi.fn(async () => {});
	const attempt = async () => {
		// The call ends while the attempt runs, so "unavailable", which would otherwise cause a
		// hang-up, no longer counts.
		wanted = false;
		return 'unavailable' as const;
	};
	const loop = runReconnectLoop({ attempt, stillWanted: () => wanted, giveUp, onEnded: () => {} });
	expect(await loop).toBe('abandoned');
	expect(giveUp).not.toHaveBeenCalled();
});

test.each([
	[true, 'media_setup_failed'],
	[false, undefined]
])('a call without sound ends after 20 s (reasons taken: %s)', async (supported, reason) => {
	const hangUp = vi.fn(async () => {});
	const controller = createMediaGiveUpController({ probe: async () => supported, hangUp });
	await controller.mediaJoinFailed();
	expect(controller.state).toMatchObject({ mediaFailed: true, armed: true, secondsLeft: 20 });
	// Half a second is left, which is still shown as 1.
	await vi.advanceTimersByTimeAsync(19_500);
	expect(hangUp).not.toHaveBeenCalled();
	await vi.advanceTimersByTimeAsync(500);
	// Without support the hang-up is called with an explicit `undefined`.
	expect(hangUp.mock.calls).toEqual([[reason]]);
});

test('a new attempt stops the countdown, also while it is only being prepared', async () => {
	const hangUp = vi.fn(async () => {});
	const controller = createMediaGiveUpController({ probe: async () => true, hangUp });
	// Not awaited, so the new attempt starts while the probe is pending and the countdown is never
	// armed.
	const failing = controller.mediaJoinFailed();
	controller.attemptStarted();
	await failing;
	expect(controller.state).toMatchObject({ mediaFailed: true, armed: false });
	// This time the countdown is armed before the attempt stops it.
	await controller.mediaJoinFailed();
	controller.attemptStarted();
	await vi.advanceTimersByTimeAsync(60_000);
	expect(hangUp).not.toHaveBeenCalled();
});

test.each([
	[null, 5, true, null],
	[true, 0, true, 'Giving up…'],
	[true, 7, true, 'Giving up in 7s. The other person will be told the call failed.'],
	[false, 7, true, 'Giving up in 7s. The other person will just see the call end.'],
	[true, 0, false, null],
	[
		false,
		0,
		false,
		'Sound is not working on this device. Retry, or give up. The other person will just see the call end.'
	]
])('reasons taken %s, %s s left, armed %s: %s', (supported, seconds, armed, text) => {
	// Nothing is shown before support is known, nor when reasons are taken and no countdown runs.
	expect(giveUpCountdownText(supported, seconds, armed)).toBe(text);
});
