import { API_BASE, PRODUCT_DOMAIN } from '$app/env/public';

const base = API_BASE.replace(/\/+$/, '');

/** The backend's origin, or empty when it shares the page's. */
export const getApiBase = (): string => base;

/** A backend path as an address on the API base. */
export function apiUrl(path: string): string {
	const rooted = path.startsWith('/') ? path : `/${path}`;
	if (base.startsWith('http') || !rooted.startsWith('/api/')) return base + rooted;
	return rooted;
}

const backendPrefix = /^\/(api\/|media\/|sign_up_proxy)/;

/** Puts the API base in front of backend paths; pages, static files and full addresses pass. */
export function resolveApiUrl(path: string): string {
	return backendPrefix.test(path) ? base + path : path;
}

/** An address for an image or player, or null when there is none. */
export function resolveMediaUrl(pathOrUrl: string | null | undefined): string | null {
	const text = pathOrUrl?.trim();
	if (!text) return null;
	if (/^(https?|data|blob):/i.test(text)) return text;
	return resolveApiUrl(text.startsWith('/') ? text : `/${text}`);
}

function isProductHost(host: string): boolean {
	return host === PRODUCT_DOMAIN || host.endsWith(`.${PRODUCT_DOMAIN}`);
}

const isApiOrigin = (url: URL) => url.origin === new URL(base || '/', location.origin).origin;

/** Whether a request there may carry the sign-in: our backend, our page, our domain. */
export function mayCarrySignIn(address: string): boolean {
	const url = URL.parse(address, location.href);
	if (!url) return false;
	return isApiOrigin(url) || url.origin === location.origin || isProductHost(url.hostname);
}

/** Whether a request goes to the backend's API, wherever it is served. */
export function isApiRequestUrl(address: string): boolean {
	const url = URL.parse(address, location.href);
	if (!url || !/^\/api(\/|$)/.test(url.pathname)) return false;
	return address.startsWith('/api') || isApiOrigin(url) || isProductHost(url.hostname);
}
