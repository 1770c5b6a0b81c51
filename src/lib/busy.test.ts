import { beforeEach, expect, test, vi } from 'vitest';
import { holdReload, isReloadHeld, renewPage } from './busy.ts';

const reload = vi.spyOn(location, 'reload').mockImplementation(() => {});
const assign = vi.spyOn(location, 'assign').mockImplementation(() => {});
const HOUR_MS = 3_600_000;

beforeEach(() => {
	vi.clearAllMocks();
	window.__qlPageGoes = false;
	window.__qlCallActive = false;
});

/** Whether the browser would ask whoever leaves now. */
const asks = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

test('the new version waits for the last work, and comes once', async () => {
	const [first, second] = [holdReload('typed text'), holdReload('recording')];
	renewPage('/tasks');
	first();
	await Promise.resolve();
	expect(reload).not.toHaveBeenCalled();
	second();
	// An effect that runs again takes up its hold at once
	const again = holdReload('typed text');
	await Promise.resolve();
	expect(reload).not.toHaveBeenCalled();
	again();
	await Promise.resolve();
	renewPage();
	expect(reload).toHaveBeenCalledOnce();
	expect(assign).not.toHaveBeenCalled();
});

test('without work it opens what was asked for', () => {
	renewPage('/tasks');
	expect(assign).toHaveBeenCalledExactlyOnceWith('/tasks');
});

test.each([
	[0, true],
	[Date.now() - HOUR_MS, true],
	[Date.now() - 7 * HOUR_MS, false]
])('a call since %i holds the page: %s', (since, held) => {
	Object.assign(window, { __qlCallActive: true, __qlCallActiveSince: since });
	expect(isReloadHeld()).toBe(held);
	renewPage();
	expect(reload).toHaveBeenCalledTimes(held ? 0 : 1);
	window.__qlCallActive = false;
	window.dispatchEvent(new Event('ql-call-ended'));
	expect(reload).toHaveBeenCalledOnce();
});

test.each([
	['recording', true],
	['upload', true],
	['chosen files', true],
	['typed text', false]
])('the browser asks before somebody leaves a %s: %s', (work, asked) => {
	const release = holdReload(work);
	expect(asks()).toBe(asked);
	release();
	expect(asks()).toBe(false);
});
