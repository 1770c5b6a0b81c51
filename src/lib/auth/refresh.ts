import { apiUrl } from '../api/addresses.ts';
import { fetchAnswer } from '../api/fetch-answer.ts';
import { ConnectionError } from '../api/refusal.ts';
import { isNativeShell } from '../platform.ts';
import { authStore, type TokenResponse } from './auth-state.svelte.ts';
import { failureOf, type AuthFailure } from './failure.ts';
import { getStoredRefreshToken, isTokenExpiringWithin } from './tokens.ts';

const MIN_REFRESH_INTERVAL_MS = 5000;
const EXPIRY_MARGIN_SECONDS = 300;

async function forgetNativeCookies(address: string) {
	const { CapacitorCookies } = await import('@capacitor/core');
	for (const key of ['refresh_token', 'auth_token'])
		await CapacitorCookies.deleteCookie({ url: address, key }).catch(() => {});
}

export async function refreshAccessToken(): Promise<TokenResponse> {
	const address = apiUrl('/api/v1/auth/refresh');
	const refreshToken = getStoredRefreshToken();
	const headers: Record<string, string> = {
		'Content-Type': 'application/json',
		Accept: 'application/json'
	};
	if (refreshToken) headers.Authorization = `Bearer ${refreshToken}`;

	if (isNativeShell()) {
		if (!refreshToken) {
			console.warn('[AUTH_SERVICE] No stored refresh token on native, cannot refresh');
			throw {
				status: 401,
				message: 'No refresh token available on native'
			} satisfies AuthFailure;
		}
		console.log('[AUTH_SERVICE] Refreshing token via Bearer');
		// An old cookie would win over the token in the header
		await forgetNativeCookies(address);
	}

	const response = await fetchAnswer(address, {
		method: 'POST',
		headers,
		credentials: 'include',
		// Every other request waits for this one
		silenceMs: 15_000
	});
	if (!response.ok) throw await failureOf(response, 'Token refresh failed', { plainText: false });
	const tokens = await response.json();
	if (!tokens?.access_token) throw new Error('Invalid refresh response: missing access_token');
	return tokens;
}

/** Decides when the access token is renewed, and sees to it that one renewal serves everybody. */
export class TokenRefreshManager {
	refreshPromise: Promise<string | null> | null = null;
	lastRefreshAttempt = 0;
	/** The last attempt was neither granted nor refused: the sign-in may be as good as ever */
	#undecided = false;
	#refresh: () => Promise<TokenResponse>;

	constructor(refresh = refreshAccessToken) {
		this.#refresh = refresh;
	}

	/**
	 * The token to send, renewed first when it has little time left. Where nobody could be asked the
	 * held one is sent: the backend's clock decides about it.
	 */
	async getValidToken(): Promise<string | null> {
		const { token } = authStore;
		if (token && isTokenExpiringWithin(token, EXPIRY_MARGIN_SECONDS))
			await this.refreshToken(token);
		return authStore.token;
	}

	/**
	 * The token for one more try after `refused` was answered with 401: a renewed one, or one that
	 * another request has renewed meanwhile. Null when the sign-in has ended. Fails like a lost
	 * connection when that is still open, so that the request can be made again.
	 */
	async tokenAfterRefusal(refused: string): Promise<string | null> {
		const pause = this.#pauseLeft();
		if (this.#undecided && !this.refreshPromise && pause > 0)
			// Timers may be a moment early
			await new Promise((resolve) => setTimeout(resolve, pause + 10));
		if (authStore.token === refused) await this.refreshToken(refused);
		if (authStore.token !== refused) return authStore.token;
		if (this.#undecided) throw new ConnectionError();
		return null;
	}

	/**
	 * A renewed token, or null. Shortly after an attempt it answers the caller's own token:
	 * whoever was just refused with it must look at the held one as well.
	 */
	async refreshToken(token: string): Promise<string | null> {
		if (this.refreshPromise) return this.refreshPromise;
		if (this.#pauseLeft() > 0) return token;
		this.lastRefreshAttempt = Date.now();
		this.refreshPromise = this.#renew();
		try {
			return await this.refreshPromise;
		} finally {
			this.refreshPromise = null;
		}
	}

	/** How long no further attempt may start. */
	#pauseLeft(): number {
		const pause = Date.now() - this.lastRefreshAttempt;
		// Negative when the device's clock was set back meanwhile
		return pause >= 0 ? MIN_REFRESH_INTERVAL_MS - pause : 0;
	}

	async #renew(): Promise<string | null> {
		const { signInId } = authStore;
		this.#undecided = false;
		try {
			const tokens = await this.#refresh();
			if (signInId !== authStore.signInId) return null;
			authStore.setTokens(tokens);
			return tokens.access_token;
		} catch (error) {
			console.error('[TokenRefreshManager] Token refresh failed:', error);
			const { status, message = '' } = error as Partial<AuthFailure>;
			const refused = status === 401 || status === 403 || /401|No refresh token/.test(message);
			this.#undecided = !refused;
			if (refused && signInId === authStore.signInId) authStore.clearAuth();
			return null;
		}
	}
}

export const tokenRefreshManager = new TokenRefreshManager();
