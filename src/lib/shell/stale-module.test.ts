import { beforeEach, expect, test, vi } from 'vitest';
import { holdReload } from '../busy.ts';
import { handleStaleChunkError } from './stale-module.ts';

const reload = vi.spyOn(location, 'reload').mockImplementation(() => {});
const assign = vi.spyOn(location, 'assign').mockImplementation(() => {});
const stale = new TypeError('Failed to fetch dynamically imported module: /x.js');
const handle = (wanted?: string) => handleStaleChunkError(stale, 500, wanted);

beforeEach(() => {
	vi.clearAllMocks();
	window.__qlPageGoes = false;
	sessionStorage.clear();
});

test('a stale module loads the app anew at the page that was asked for, once', async () => {
	void handle('/tasks');
	await vi.waitFor(() => expect(assign).toHaveBeenCalledExactlyOnceWith('/tasks'));
	expect(await handle('/tasks')).toMatchObject({ awaits: 'network' });
	expect(assign).toHaveBeenCalledOnce();
});

test('without a network nothing is reloaded', async () => {
	const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
	expect(await handle()).toMatchObject({ awaits: 'network' });
	expect(reload).not.toHaveBeenCalled();
	onLine.mockRestore();
});

test('without a memory of the last reload there is none', async () => {
	vi.spyOn(sessionStorage, 'setItem').mockImplementation(() => {
		throw new DOMException('forbidden', 'SecurityError');
	});
	expect(await handle()).toMatchObject({ awaits: 'network' });
	expect(reload).not.toHaveBeenCalled();
	vi.mocked(sessionStorage.setItem).mockRestore();
});

test('the reload waits for work that it would destroy', async () => {
	const release = holdReload('recording');
	expect(await handle()).toMatchObject({ awaits: 'work' });
	expect(reload).not.toHaveBeenCalled();
	release();
	await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
});

test.each([
	[new TypeError("Cannot read properties of null (reading 'id')"), ''],
	[new Error('https://svelte.dev/e/each_key_duplicate'), ''],
	[new Error('This team is archived'), 'This team is archived'],
	[{ message: 'Not Found' }, 'Not Found']
])('%s reads as "%s" on the error page', async (error, message) => {
	expect(await handleStaleChunkError(error, 500)).toEqual({ message });
});
