import { dev, version } from '$app/env';
import { self } from '$app/service-worker';
import { UNREACHED_HEADER } from '../lib/api/fetch-answer.ts';
import { queueOfflineCapture } from './offline-queue.ts';

// The version is the time of the build, so each build has a cache of its own
export const CACHE_VERSION = `quillora-${Number(version).toString(36)}`;

/** The one script without a hash in its name, which an offline start needs as well */
const BOOTSTRAP = '/bootstrap.js';

/** The one upload that the worker itself keeps while there is no network */
const CAPTURE = '/api/v1/capture';

/** One missing file makes the installation fail */
const STATIC_ASSETS = [
	'/',
	'/checkin',
	'/meetings',
	'/tasks',
	'/favicon.png',
	'/navBarLogo.webp',
	// The error page's, which offline is met most
	'/elipse-bg2.png',
	BOOTSTRAP
];

/** Live or private answers of the backend, and the file that tells the app of a new build */
const NEVER_KEPT =
	/^\/(health$|media\/|teams\/invitations\/|mcp\/|sign_up_proxy|_app\/version\.json$)/;

const openCache = () => caches.open(CACHE_VERSION);

export async function cacheStaticAssets() {
	const cache = await openCache();
	console.log('[SW] Caching static assets');
	await cache.addAll(STATIC_ASSETS.map((path) => new Request(path, { cache: 'reload' })));
}

export async function deleteOldCaches() {
	for (const name of await caches.keys()) {
		if (name === CACHE_VERSION) continue;
		console.log('[SW] Deleting old cache:', name);
		await caches.delete(name);
	}
}

/** Answers a request of the page, or leaves it to the browser. */
export function handleFetch(event: FetchEvent) {
	const { request } = event;
	const url = new URL(request.url);
	if (url.origin !== self.location.origin || isLongUpload(request, url.pathname)) return;
	// After a 503 of ours a stream would never connect again
	if (request.headers.get('Accept') === 'text/event-stream') return;

	if (url.pathname.startsWith('/api/')) event.respondWith(fromBackend(request, url.pathname));
	else if (request.method !== 'GET') return;
	else if (request.mode === 'navigate' || url.pathname === BOOTSTRAP)
		event.respondWith(newest(request));
	// The development server's modules change under the same name
	else if (dev || NEVER_KEPT.test(url.pathname)) return;
	// Hashed modules are the HTTP cache's: a page never gets one of another build from here
	else if (url.pathname.endsWith('.js')) return;
	else if (/\.(css|json)$/.test(url.pathname)) event.respondWith(staleWhileRevalidate(event));
	else event.respondWith(cacheFirst(event));
}

/** Browsers end a worker after five minutes with one request, and with it an upload under way. */
const isLongUpload = (request: Request, path: string) =>
	path !== CAPTURE && !!request.headers.get('Content-Type')?.startsWith('multipart/form-data');

async function fromBackend(request: Request, path: string): Promise<Response> {
	const isCapture = request.method === 'POST' && path === CAPTURE;
	try {
		// The copy is sent, so that the form can still be read when that fails
		return await fetch(isCapture ? request.clone() : request);
	} catch {
		// A page that gave up waiting keeps the capture itself
		if (isCapture && !request.signal.aborted && (await queueOfflineCapture(request)))
			return Response.json(
				{ queued: true, message: 'Capture saved offline. Will sync when back online.' },
				{ status: 202 }
			);
		return Response.json(
			{ error: 'Network unavailable' },
			{ status: 503, headers: { [UNREACHED_HEADER]: 'true' } }
		);
	}
}

/** The newest copy; without a network the kept one, or the app's start page for any other address. */
async function newest(request: Request): Promise<Response> {
	try {
		return await fetch(request, { cache: 'no-store' });
	} catch {
		return (
			(await kept(request)) ??
			(await kept('/')) ??
			new Response('Offline - please reconnect', { status: 503 })
		);
	}
}

async function staleWhileRevalidate(event: FetchEvent): Promise<Response> {
	const fresh = fetchAndKeep(event);
	event.waitUntil(fresh);
	return (await kept(event.request)) ?? fresh;
}

async function cacheFirst(event: FetchEvent): Promise<Response> {
	return (await kept(event.request)) ?? fetchAndKeep(event);
}

// Without storage the network's answer still reaches the page
const kept = (request: RequestInfo) =>
	openCache()
		.then((cache) => cache.match(request))
		.catch(() => undefined);

const keep = (request: Request, response: Response) =>
	openCache()
		.then((cache) => cache.put(request, response))
		.catch(() => {});

async function fetchAndKeep(event: FetchEvent): Promise<Response> {
	try {
		const response = await fetch(event.request);
		if (response.status === 200) event.waitUntil(keep(event.request, response.clone()));
		return response;
	} catch {
		return new Response(null, { status: 503 });
	}
}
