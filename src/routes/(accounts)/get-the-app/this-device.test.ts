import { afterEach, expect, test, vi } from 'vitest';
import { checkPush, guessDevicePlatform } from './this-device.ts';

afterEach(() => vi.useRealTimers());

test.each([
	['Mozilla/5.0 (Linux; Android 14; Pixel 8)', 5, 'android'],
	['Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X)', 5, 'ios'],
	['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 5, 'ios'],
	['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 0, 'unknown'],
	['Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 10, 'unknown']
])('%s with %i touch points is %s', (userAgent, touchPoints, platform) => {
	expect(guessDevicePlatform(userAgent, touchPoints)).toBe(platform);
});

const never = () => new Promise<boolean>(() => {});
const yes = async () => true;
const no = async () => false;

test.each([
	['subscribed', yes, yes],
	['unsubscribed', yes, no],
	['unsupported', no, never],
	['unknown', never, yes],
	['unknown', yes, never],
	['unknown', yes, () => Promise.reject(new Error('no worker'))]
])('%s', async (status, isPushAvailable, isPushSubscribed) => {
	vi.useFakeTimers();
	const checked = checkPush({ isPushAvailable, isPushSubscribed });
	await vi.advanceTimersByTimeAsync(4000);
	expect(await checked).toBe(status);
});
