import { refreshAll } from '$app/navigation';
import { authStore } from '../auth/auth-state.svelte.ts';
import { openPage } from '../native/open-page.ts';
import { markNotificationRead } from '../notifications/notifications.ts';

/** Answers what any part of the app may ask of its frame; the function that comes back ends it. */
export function answerAppEvents(openQuickCapture: () => void): () => void {
	const listening = new AbortController();
	const { signal } = listening;

	window.addEventListener('open-quick-capture', openQuickCapture, { signal });
	window.addEventListener('capture-completed', showNewAtoms, { signal });
	window.addEventListener('notification-clicked', openNotification, { signal });
	window.addEventListener('notification-dismissed', logDismissal, { signal });
	window.addEventListener(
		'keydown',
		(event) => {
			if (event.code !== 'Space' || !event.shiftKey || !(event.metaKey || event.ctrlKey)) return;
			event.preventDefault();
			if (authStore.isAuthenticated) openQuickCapture();
		},
		{ signal }
	);

	return () => listening.abort();
}

async function showNewAtoms() {
	void refreshAll();
	if (!/^\/(flow|daily-loop)\b/.test(location.pathname)) return;
	const { flowStore } = await import('../capture/atoms/flow-store.svelte.ts');
	void flowStore.loadAtoms();
}

function openNotification(event: Event) {
	const { notification_id, url } = (event as CustomEvent).detail;
	if (notification_id) void markNotificationRead(Number(notification_id));
	if (url && url !== location.pathname + location.search) void openPage(url);
}

function logDismissal(event: Event) {
	const { notification_id } = (event as CustomEvent).detail;
	if (notification_id) console.log('[LAYOUT] Notification dismissed:', notification_id);
}
