import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createSaveState, SAVED_DISPLAY_MS } from './save-state.svelte.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('"saved" falls back to idle, counted from the last success', () => {
	const save = createSaveState();
	save.succeed();
	vi.advanceTimersByTime(SAVED_DISPLAY_MS - 1);
	save.succeed();
	vi.advanceTimersByTime(SAVED_DISPLAY_MS - 1);
	expect(save.state).toBe('saved');
	vi.advanceTimersByTime(1);
	expect(save.state).toBe('idle');
	save.succeed(Infinity);
	vi.advanceTimersByTime(SAVED_DISPLAY_MS * 100);
	expect(save.state).toBe('saved');
});

test.each([
	['start', 'saving'],
	['fail', 'error']
] as const)('a %s while "saved" shows is not overwritten later', (operation, state) => {
	const save = createSaveState();
	save.succeed();
	save[operation]('No connection');
	vi.advanceTimersByTime(SAVED_DISPLAY_MS * 2);
	expect(save.state).toBe(state);
});

test('the error goes with the next try, and the label follows the work', () => {
	const save = createSaveState();
	save.fail('No connection');
	expect([save.error, save.label('Save')]).toEqual(['No connection', 'Save']);
	save.start();
	expect([save.error, save.busy, save.label('Save')]).toEqual([undefined, true, 'Saving…']);
});
