import { beforeEach, expect, test, vi } from 'vitest';
import { holdReload } from '../busy.ts';
import { handleStaleChunkError } from './stale-module.ts';

const reload = vi.spyOn(location, 'reload').mockImplementation(() => {});
const stale = new TypeError('Failed to fetch dynamically imported module: /x.js');
const handle = () => handleStaleChunkError(stale, 500);

beforeEach(() => {
	reload.mockClear();
	sessionStorage.clear();
});

test('a stale module reloads the page once, then shows the error page', async () => {
	expect(await handle()).toBeUndefined();
	expect(reload).toHaveBeenCalledOnce();
	expect(await handle()).toEqual({ message: stale.message });
	expect(reload).toHaveBeenCalledOnce();
});

test('without a network nothing is reloaded', async () => {
	const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
	expect(await handle()).toEqual({ message: expect.stringContaining('internet connection') });
	expect(reload).not.toHaveBeenCalled();
	onLine.mockRestore();
});

test('without a memory of the last reload there is none', async () => {
	vi.spyOn(sessionStorage, 'setItem').mockImplementation(() => {
		throw new DOMException('forbidden', 'SecurityError');
	});
	expect(await handle()).toEqual({ message: stale.message });
	expect(reload).not.toHaveBeenCalled();
	vi.mocked(sessionStorage.setItem).mockRestore();
});

test('the reload waits for work that it would destroy', async () => {
	const release = holdReload('recording');
	await handle();
	expect(reload).not.toHaveBeenCalled();
	release();
	expect(reload).toHaveBeenCalledOnce();
});
