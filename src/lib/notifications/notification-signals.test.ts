import { afterEach, expect, test, vi } from 'vitest';
import { listenForNotificationSignals } from './notification-signals.ts';

afterEach(() => vi.unstubAllGlobals());

test('of all windows one reports what became of a push', async () => {
	const serviceWorker = new EventTarget();
	const request = vi.fn(async (_url: string, _options: RequestInit) => Response.json({}));
	vi.stubGlobal('navigator', { serviceWorker });
	vi.stubGlobal('fetch', request);
	const stop = listenForNotificationSignals();
	const tell = (data: object) => serviceWorker.dispatchEvent(new MessageEvent('message', { data }));

	tell({ type: 'NOTIFICATION_CLICKED', notification_id: 4, url: '/tasks', action: null });
	tell({ type: 'NOTIFICATION_CLICKED', notification_id: 4, url: '/tasks', elsewhere: true });
	tell({ type: 'NOTIFICATION_DISMISSED', notification_id: 5, tag: 'digest' });
	tell({ type: 'SYNC_COMPLETE', synced: 1, failed: 0 });
	stop();
	tell({ type: 'NOTIFICATION_DISMISSED', notification_id: 6 });

	await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2));
	expect(request.mock.calls.map(([, options]) => JSON.parse(options.body as string))).toEqual([
		{ action: 'opened', notification_id: 4, url: '/tasks' },
		{ action: 'dismissed', notification_id: 5, tag: 'digest' }
	]);
});
