import { self } from '$app/service-worker';
import type { PageMessage } from '../lib/worker-messages.ts';
import { answerClick, reportDismissal, showPush } from './notifications.ts';
import { syncQueuedCaptures } from './offline-queue.ts';
import { CACHE_VERSION, cacheStaticAssets, deleteOldCaches, handleFetch } from './responses.ts';
import { tellControlledWindows } from './windows.ts';

declare global {
	// The type library doesn't know background sync yet
	interface ServiceWorkerGlobalScopeEventMap {
		sync: ExtendableEvent & { tag: string };
	}
}

async function install() {
	console.log('[SW] Installing service worker...');
	await cacheStaticAssets();
	await self.skipWaiting();
}

async function activate() {
	console.log('[SW] Activating service worker...');
	await deleteOldCaches();
	await self.clients.claim();
	await tellControlledWindows({ type: 'SW_UPDATED', version: CACHE_VERSION });
}

self.addEventListener('install', (event) => event.waitUntil(install()));
self.addEventListener('activate', (event) => event.waitUntil(activate()));
self.addEventListener('fetch', handleFetch);

self.addEventListener('message', (event) => {
	const message = event.data as PageMessage;
	if (message?.type === 'ONLINE') event.waitUntil(syncQueuedCaptures(message.token ?? ''));
});
self.addEventListener('sync', (event) => {
	if (event.tag === 'sync-captures') event.waitUntil(syncQueuedCaptures());
});

self.addEventListener('push', (event) => event.waitUntil(showPush(event)));
self.addEventListener('notificationclick', (event) => event.waitUntil(answerClick(event)));
self.addEventListener('notificationclose', (event) => event.waitUntil(reportDismissal(event)));
