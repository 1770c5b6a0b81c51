import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { HealthMonitor } from './health-monitor.svelte.ts';

let status: number;
const ask = vi.fn(async () => ({ ok: status === 200, status }));

beforeEach(() => {
	vi.useFakeTimers();
	ask.mockClear();
	status = 503;
});
afterEach(() => vi.useRealTimers());

/** Lets `seconds` pass and answers how many checks ran meanwhile */
async function checksWithin(seconds: number) {
	const before = ask.mock.calls.length;
	await vi.advanceTimersByTimeAsync(seconds * 1000);
	return ask.mock.calls.length - before;
}

test('two failures in a row are an outage, which is watched more closely', async () => {
	const monitor = new HealthMonitor(ask, () => 42);
	monitor.initialize();
	monitor.initialize();
	expect(await checksWithin(59)).toBe(0);
	expect(ask).toHaveBeenCalledOnce();
	expect(monitor).toMatchObject({
		isBackendDown: false,
		consecutiveFailures: 1,
		lastCheckTime: 42,
		lastError: 'Health check returned 503'
	});
	expect(await checksWithin(1)).toBe(1);
	expect(monitor.isBackendDown).toBe(true);
	expect(await checksWithin(30)).toBe(2);

	status = 200;
	await checksWithin(15);
	expect(monitor.isBackendDown).toBe(false);
	expect(await checksWithin(59)).toBe(0);

	window.dispatchEvent(new Event('online'));
	expect(ask).toHaveBeenCalledTimes(6);
	monitor.stopPolling();
});

test('after a dismissal it takes two more failures', async () => {
	const monitor = new HealthMonitor(ask);
	const down = async () => {
		await monitor.checkHealth();
		return monitor.isBackendDown;
	};
	expect([await down(), await down()]).toEqual([false, true]);
	monitor.dismiss();
	expect(monitor.isBackendDown).toBe(false);
	expect([await down(), await down()]).toEqual([false, true]);
});

test('a backend that never answers counts as failed after ten seconds', async () => {
	const monitor = new HealthMonitor(
		(signal) =>
			new Promise((_, reject) =>
				signal.addEventListener('abort', () => reject(signal.reason as Error))
			)
	);
	const check = monitor.checkHealth();
	await vi.advanceTimersByTimeAsync(9999);
	expect(monitor.isChecking).toBe(true);
	await vi.advanceTimersByTimeAsync(1);
	expect(await check).toBe(false);
	expect(monitor.lastError).toBe('Request timed out');
});
