import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LiveOpsSnapshot } from '#lib/admin/live-ops.ts';
import { deferred } from '#lib/testing.ts';
import { LIVE_OPS_REFRESH_MS, LiveOps } from './live-ops.svelte.ts';
import { formatSeenAgo } from './seen-ago.ts';

const snapshot = {} as LiveOpsSnapshot;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('the next request waits for the last answer, and for nobody who has left', async () => {
	const slow = deferred<LiveOpsSnapshot>();
	const request = vi.fn(async () => snapshot).mockReturnValueOnce(slow.promise);
	const ops = new LiveOps(request);
	const following = ops.follow();
	await vi.advanceTimersByTimeAsync(4 * LIVE_OPS_REFRESH_MS);
	expect(request).toHaveBeenCalledTimes(1);
	slow.resolve(snapshot);
	await following;
	await vi.advanceTimersByTimeAsync(2 * LIVE_OPS_REFRESH_MS);
	expect(request).toHaveBeenCalledTimes(3);

	request.mockRejectedValueOnce(new Error('Away'));
	await vi.advanceTimersByTimeAsync(LIVE_OPS_REFRESH_MS);
	expect(ops).toMatchObject({ snapshot, error: 'Away' });
	ops.toggleLive();
	await vi.advanceTimersByTimeAsync(3 * LIVE_OPS_REFRESH_MS);
	expect(request).toHaveBeenCalledTimes(4);
	await ops.load();
	expect(ops.error).toBe('');

	// Left while the first answer is still awaited
	ops.toggleLive();
	ops.leave();
	await vi.advanceTimersByTimeAsync(3 * LIVE_OPS_REFRESH_MS);
	expect(request).toHaveBeenCalledTimes(6);
});

test.each([
	['2026-03-05T11:59:15Z', '45s ago'],
	['2026-03-05T11:57:30', '3m ago'],
	['2026-03-05T10:00:00Z', '120m ago'],
	['2026-03-05T12:00:09Z', '0s ago'],
	['soon', ''],
	[null, '']
])('%j was %j', (time, text) => {
	expect(formatSeenAgo(time, Date.parse('2026-03-05T12:00:00Z'))).toBe(text);
});
