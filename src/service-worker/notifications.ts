import { self } from '$app/service-worker';
import type { WorkerMessage } from '../lib/worker-messages.ts';
import { allWindows } from './windows.ts';

type WebPushPayload = {
	title?: string;
	body?: string;
	icon?: string;
	badge?: string;
	tag?: string;
	data?: { url?: string; notification_id?: number | string };
	actions?: { action: string; title: string; icon?: string }[];
	requireInteraction?: boolean;
	vibrate?: number[];
};

/** The phone shell's own scheme; pushes arrive there in another way */
const isNativeShell = self.location.protocol === 'capacitor:';

export async function showPush(event: PushEvent) {
	if (isNativeShell) return;
	console.log('[SW] Push notification received');
	if (!event.data) return console.log('[SW] Push notification has no data');
	try {
		const payload: WebPushPayload = event.data.json();
		console.log('[SW] Push data:', payload);
		// Not in the type library, though browsers know them
		const { actions, vibrate } = payload;
		const extras = { actions: actions ?? [], vibrate: vibrate ?? [200, 100, 200] };
		await self.registration.showNotification(payload.title ?? 'Quillora', {
			body: payload.body ?? 'You have a new notification',
			icon: payload.icon ?? '/navBarLogo.webp',
			badge: payload.badge ?? '/favicon.png',
			tag: payload.tag ?? 'quillora-notification',
			data: payload.data ?? {},
			requireInteraction: payload.requireInteraction ?? false,
			...extras
		});
	} catch (error) {
		console.error('[SW] Error handling push notification:', error);
	}
}

export async function answerClick({ notification, action }: NotificationEvent) {
	console.log('[SW] Notification clicked:', notification.tag);
	notification.close();
	const url: string = notification.data?.url || '/';
	const target = new URL(url, self.location.origin).href;

	const windows = await allWindows();
	// The window navigates by itself: opening the address in it would end a running call
	const chosen = windows.find((client) => client.url === target) ?? windows[0];
	tell(windows, chosen, {
		type: 'NOTIFICATION_CLICKED',
		notification_id: notification.data?.notification_id,
		action: action || null,
		url,
		tag: notification.tag
	});
	await (chosen ? chosen.focus() : self.clients.openWindow(target));
}

export async function reportDismissal({ notification }: NotificationEvent) {
	console.log('[SW] Notification closed:', notification.tag);
	if (!notification.data) return;
	const windows = await allWindows();
	tell(windows, windows[0], {
		type: 'NOTIFICATION_DISMISSED',
		notification_id: notification.data.notification_id,
		url: notification.data.url,
		tag: notification.tag
	});
}

/** Every window hears of it, one acts on it. */
function tell(
	windows: readonly WindowClient[],
	chosen: WindowClient | undefined,
	message: WorkerMessage
) {
	for (const client of windows)
		client.postMessage(client === chosen ? message : { ...message, elsewhere: true });
}
