import { postToBackend } from '../api/named.ts';
import type { WorkerMessage } from '../worker-messages.ts';

const record = (signal: Record<string, unknown>, failure: string) =>
	postToBackend('api/v1/notifications/response', signal).catch((error) =>
		console.debug(`[NotifSignals] ${failure}:`, error)
	);

function handleMessage({ data }: MessageEvent<WorkerMessage>) {
	if (data.type !== 'NOTIFICATION_CLICKED' && data.type !== 'NOTIFICATION_DISMISSED') return;
	// Every window hears of it, one reports it
	if (data.elsewhere) return;
	const { notification_id, tag, url } = data;
	const about = { notification_id, tag, url };
	if (data.type === 'NOTIFICATION_DISMISSED')
		return void record({ action: 'dismissed', ...about }, 'Failed to record dismiss');
	const click_action = data.action ?? undefined;
	void record({ action: 'opened', ...about, click_action }, 'Failed to record click');
}

/** Tells the backend what becomes of its pushes; the function that comes back ends it. */
export function listenForNotificationSignals(): () => void {
	if (!('serviceWorker' in navigator)) return () => {};
	const workers = navigator.serviceWorker;
	workers.addEventListener('message', handleMessage);
	return () => workers.removeEventListener('message', handleMessage);
}
