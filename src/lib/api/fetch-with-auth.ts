import { BUILD_ID } from '$app/env/public';
import { authStore } from '../auth/auth-state.svelte.ts';
import { tokenAfterRefusal, tokenRefreshManager } from '../auth/refresh.ts';
import { getTimeZone } from '../auth/tokens.ts';
import { isPublicPath } from '../auth/public-paths.ts';
import { isReloadHeld } from '../busy.ts';
import { mayCarrySignIn, resolveApiUrl } from './addresses.ts';
import { fetchAnswer } from './fetch-answer.ts';

/** Joining a team is public to look at, but needs the visitor's own account. */
const signInPages = ['/teams/accept-invitation'];

/** Ends a session that can't be renewed, and leads back here after a new sign-in. */
export function loginRedirect() {
	authStore.clearAuth();
	const { pathname, search } = location;
	if (isPublicPath(pathname) && !signInPages.includes(pathname)) return;
	const here = pathname + search;
	const leave = () =>
		location.assign(here === '/' ? '/login' : `/login?redirect=${encodeURIComponent(here)}`);
	// A recording that ends with the sign-in takes a moment to reach the device's storage
	if (isReloadHeld()) setTimeout(() => authStore.isAuthenticated || leave(), 500);
	else leave();
}

/**
 * Sends a request with the sign-in, renewing it first when it has little time left and once more
 * when it is refused. Statuses are answered, not thrown; only a failed connection rejects.
 */
export async function fetchWithAuth(address: string, options: RequestInit = {}): Promise<Response> {
	const url = resolveApiUrl(address);
	const headers = new Headers(options.headers);
	if (!mayCarrySignIn(url)) {
		headers.delete('Authorization');
		return fetchAnswer(url, { ...options, headers, credentials: 'omit' });
	}

	const { signInId } = authStore;
	/** What one person asked for is never sent in the name of the next */
	const replaced = () => signInId !== authStore.signInId && authStore.isAuthenticated;
	const token = await tokenRefreshManager.getValidToken();
	if (replaced()) throw new DOMException('Somebody else has signed in', 'AbortError');
	const zone = getTimeZone();
	if (token) headers.set('Authorization', `Bearer ${token}`);
	if (zone && !headers.has('X-User-Timezone')) headers.set('X-User-Timezone', zone);
	if (!headers.has('X-QL-Build')) headers.set('X-QL-Build', BUILD_ID);
	const send = () => fetchAnswer(url, { credentials: 'include', ...options, headers });

	const first = await send();
	if (first.status !== 401 || !token || signInId !== authStore.signInId) return first;

	const renewed = await tokenAfterRefusal(token);
	if (replaced()) return first;
	if (!renewed) {
		console.error('[FetchWithAuth] Token refresh failed, redirecting to login');
		loginRedirect();
		return first;
	}
	headers.set('Authorization', `Bearer ${renewed}`);
	const second = await send();
	if (second.status === 401 && !replaced()) {
		console.error('[FetchWithAuth] Still got 401 after refresh, auth failed');
		loginRedirect();
	}
	return second;
}
