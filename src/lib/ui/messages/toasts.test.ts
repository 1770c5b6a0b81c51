import { expect, test, vi } from 'vitest';
import { toastStore } from './toasts.svelte.ts';

test('toasts stack in order and go by themselves, unless they are told to stay', () => {
	vi.useFakeTimers();
	const passing = toastStore.add('Saved');
	const staying = toastStore.add('Couldn’t save', 'error', 0);
	expect(staying).toBe(passing + 1);
	expect(toastStore.toasts.map(({ message, type }) => [message, type])).toEqual([
		['Saved', 'info'],
		['Couldn’t save', 'error']
	]);

	vi.advanceTimersByTime(4999);
	expect(toastStore.toasts).toHaveLength(2);
	vi.advanceTimersByTime(100_000);
	expect(toastStore.toasts.map(({ id }) => id)).toEqual([staying]);

	toastStore.remove(staying);
	expect(toastStore.toasts).toEqual([]);
	vi.useRealTimers();
});
