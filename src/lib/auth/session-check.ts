import { apiUrl } from '../api/addresses.ts';
import { fetchAnswer } from '../api/fetch-answer.ts';
import { local } from '../storage.ts';
import { tidied } from '../api/list.ts';
import { authStore } from './auth-state.svelte.ts';
import { tokenRefreshManager } from './refresh.ts';
import type { UserRecord } from './user.ts';

/** Reads the record, and with it the rights, of whoever is signed in; answers the status. */
async function readUser(token: string): Promise<number> {
	const { signInId } = authStore;
	const answer = await fetchAnswer(apiUrl('/api/v1/users/me'), {
		headers: { Authorization: `Bearer ${token}` },
		credentials: 'include'
	});
	if (!answer.ok) return answer.status;
	try {
		const user: unknown = tidied(await answer.json());
		if (user && typeof user === 'object' && signInId === authStore.signInId)
			authStore.setUser(user as UserRecord);
	} catch (error) {
		console.error('[AUTH_STORE] Failed to parse user data during validation:', error);
	}
	return answer.status;
}

/** Asks the backend whether a restored token still holds. Only a refusal ends the sign-in. */
export async function validateStoredToken(): Promise<void> {
	const { token, signInId } = authStore;
	if (!token) return;
	try {
		const status = await readUser(token);
		if (signInId !== authStore.signInId || (status !== 401 && status !== 403)) return;

		console.log('[AUTH_STORE] Token expired on startup, refreshing...');
		const renewed = await tokenRefreshManager.tokenAfterRefusal(token);
		if (signInId !== authStore.signInId) return;
		if (!renewed) {
			console.warn('[AUTH_STORE] Token refresh returned null on startup, clearing auth');
			authStore.clearAuth();
			return;
		}
		console.log('[AUTH_STORE] Token refreshed successfully on startup');
		await readUser(renewed);
	} catch (error) {
		console.error('[AUTH_STORE] Error validating token:', error);
	}
}

function tokenIn(record: string | null): unknown {
	try {
		return JSON.parse(record ?? 'null')?.token;
	} catch {
		return undefined;
	}
}

void validateStoredToken();
authStore.onUserChange(() => void validateStoredToken());
window.addEventListener('storage', ({ key, oldValue, newValue }) => {
	if (key !== 'auth' && key !== null) return;
	const ended = !tokenIn(newValue) && tokenIn(oldValue);
	// Before this tab heard of the sign-out it may have stored the sign-in again, for every tab to follow
	if (ended && ended === authStore.token && ended === tokenIn(local.get('auth')))
		authStore.clearAuth();
	else authStore.followStorage();
});
// A page that "Back" brings out of the browser's memory has missed those events
window.addEventListener('pageshow', (event) => {
	if (event.persisted) authStore.followStorage();
});
