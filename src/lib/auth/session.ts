import { apiUrl } from '../api/addresses.ts';
import { fetchAnswer } from '../api/fetch-answer.ts';
import { authStore, type TokenResponse } from './auth-state.svelte.ts';
import { failureOf } from './failure.ts';
import { getStoredRefreshToken, getTimeZone } from './tokens.ts';

function timeZoneHeader(): Record<string, string> {
	const zone = getTimeZone();
	return zone ? { 'X-User-Timezone': zone } : {};
}

/** Signs in with a password and answers the tokens; the caller stores them. */
export async function loginWithOAuth2Form(
	username: string,
	password: string
): Promise<TokenResponse> {
	try {
		console.log('[AUTH_SERVICE] Signing in:', username);
		const response = await fetchAnswer(apiUrl('/api/v1/auth/login'), {
			method: 'POST',
			headers: {
				'Content-Type': 'application/x-www-form-urlencoded',
				Accept: 'application/json',
				...timeZoneHeader()
			},
			body: new URLSearchParams({ username, password }).toString(),
			credentials: 'include'
		});
		console.log('[AUTH_SERVICE] Answered with status:', response.status);
		if (!response.ok) throw await failureOf(response, 'Authentication failed', { plainText: true });
		const tokens = await response.json();
		if (!tokens?.access_token) throw new Error('Invalid login response: missing access_token');
		return tokens;
	} catch (error) {
		console.error('[AUTH_SERVICE] Login error:', error);
		throw error;
	}
}

/** Signs out here whatever the backend says; the caller shows the login page. */
export async function logout(): Promise<void> {
	const { signInId } = authStore;
	try {
		await fetchAnswer(apiUrl('/api/v1/auth/logout'), {
			method: 'POST',
			headers: { 'Content-Type': 'application/json', ...timeZoneHeader() },
			body: JSON.stringify({ refresh_token: getStoredRefreshToken() ?? undefined }),
			credentials: 'include',
			// A hanging backend must not keep anybody signed in
			silenceMs: 5000
		});
	} catch (error) {
		console.warn('Backend logout failed, continuing with client-side logout:', error);
	}
	// Meanwhile another tab may have signed somebody else in
	if (signInId === authStore.signInId) authStore.clearAuth();
}
