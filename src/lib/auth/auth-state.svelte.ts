import { apiUrl } from '../api/addresses.ts';
import { isNativeShell } from '../platform.ts';
import { decodeJwtPayload, readStoredAuth } from './tokens.ts';
import type { User } from './user.ts';

/** What sign-in and token refresh answer. */
export type TokenResponse = {
	access_token: string;
	token_type?: string;
	expires_at?: string | number;
	refresh_token?: string;
};

export type AuthState = { token: string | null; refreshToken: string | null; user: User | null };

const signedOut: AuthState = { token: null, refreshToken: null, user: null };

function userIdOf({ token, user }: AuthState): string | null {
	if (!token) return null;
	const id = decodeJwtPayload(token)?.sub ?? user?.id;
	return id === undefined ? null : String(id);
}

/**
 * The one owner of the sign-in on this device. It restores itself from storage before anything
 * renders and writes itself back on every change.
 */
export class AuthStore {
	#state = $state.raw(signedOut);
	#resets = new Set<() => void>();
	#userId = $derived(userIdOf(this.#state));

	/**
	 * Grows with each sign-in and sign-out, not with a renewed token. Whoever waits for an answer
	 * compares it before applying the result: a late one belongs to somebody who has gone.
	 */
	signInId = 0;

	constructor() {
		this.#state = this.#restore();
		this.#save();
	}

	get token() {
		return this.#state.token;
	}
	get refreshToken() {
		return this.#state.refreshToken;
	}
	get user() {
		return this.#state.user;
	}
	/**
	 * Whose sign-in this is, as the token says: known from the first moment on, whether or not the user
	 * record has arrived. Everything that is kept on the device belongs to this id.
	 */
	get userId() {
		return this.#userId;
	}
	get isAuthenticated() {
		return !!this.#state.token;
	}

	/** Somebody signs in: whoever was here before is dropped with their record. */
	signIn(response: TokenResponse) {
		this.#change(signedOut);
		this.#newSignIn();
		this.setTokens(response);
	}

	/** Takes renewed tokens for the person who is signed in. */
	setTokens(response: TokenResponse) {
		this.#change({
			...this.#state,
			token: response.access_token || null,
			refreshToken: response.refresh_token ?? this.#state.refreshToken
		});
	}

	setUser(user: User | null) {
		this.#change({ ...this.#state, user });
	}

	clearAuth() {
		console.warn('[AUTH_STORE] clearAuth() called');
		this.#change(signedOut);
		try {
			localStorage.removeItem('auth');
			localStorage.removeItem('quillora_user');
		} catch (error) {
			console.error('[AUTH_STORE] Error clearing localStorage:', error);
		}
		this.#newSignIn();
	}

	/**
	 * For state that must not outlive the signed-in user: `reset` runs when the user goes or
	 * another one comes, not when a token is renewed. Answers how to stop.
	 */
	onUserChange(reset: () => void): () => void {
		this.#resets.add(reset);
		return () => this.#resets.delete(reset);
	}

	/** Follows a sign-in or sign-out in another tab, which has already changed the storage. */
	followStorage() {
		const held = this.#state;
		const stored = this.#restore();
		// A renewed token comes with the record, a record that arrives later with the token
		const samePerson =
			stored.token === held.token ||
			(!!stored.token && !!held.user && stored.user?.id === held.user.id);
		if (samePerson && stored.user) stored.user.is_superuser = held.user?.is_superuser ?? false;
		this.#state = stored;
		if (samePerson) return;
		this.#newSignIn();
		void this.validateStoredToken();
	}

	/** Asks the backend whether a restored token still holds, and for the rights that go with it. */
	async validateStoredToken(): Promise<void> {
		const { token } = this.#state;
		if (!token) return;
		const signInId = this.signInId;
		const stale = () => signInId !== this.signInId;
		try {
			const answer = await this.#readUser(token, stale);
			if (stale() || (answer.status !== 401 && answer.status !== 403)) return;
		} catch (error) {
			console.error('[AUTH_STORE] Error validating token:', error);
			return;
		}

		console.log('[AUTH_STORE] Token expired on startup, refreshing...');
		let renewed: string | null;
		try {
			const { tokenRefreshManager } = await import('./refresh.ts');
			// Right after somebody else's refresh this answers the refused token: the state has the new one
			renewed = (await tokenRefreshManager.refreshToken(token)) && this.#state.token;
		} catch (error) {
			console.warn('[AUTH_STORE] Token refresh failed on startup, clearing auth:', error);
			if (!stale()) this.clearAuth();
			return;
		}
		if (stale()) return;
		if (!renewed) {
			console.warn('[AUTH_STORE] Token refresh returned null on startup, clearing auth');
			this.clearAuth();
			return;
		}
		console.log('[AUTH_STORE] Token refreshed successfully on startup');
		await this.#readUser(renewed, stale).catch((error) =>
			console.error('[AUTH_STORE] Error validating token:', error)
		);
	}

	async #readUser(token: string, stale: () => boolean): Promise<Response> {
		const answer = await fetch(apiUrl('/api/v1/users/me'), {
			headers: { Authorization: `Bearer ${token}` },
			credentials: 'include'
		});
		if (!answer.ok) return answer;
		try {
			const user: unknown = await answer.json();
			if (user && typeof user === 'object' && !stale()) this.setUser(user as User);
		} catch (error) {
			console.error('[AUTH_STORE] Failed to parse user data during validation:', error);
		}
		return answer;
	}

	#newSignIn() {
		this.signInId++;
		for (const reset of this.#resets) reset();
	}

	#change(next: AuthState) {
		this.#state = next;
		this.#save();
	}

	#restore(): AuthState {
		try {
			const { token, refreshToken, user } = readStoredAuth();
			return {
				token: typeof token === 'string' && token ? token : null,
				refreshToken: typeof refreshToken === 'string' ? refreshToken : null,
				// Rights are the backend's to grant, not the storage's
				user: user && typeof user === 'object' ? { ...(user as User), is_superuser: false } : null
			};
		} catch (error) {
			console.error('[AUTH_STORE] Failed to parse stored auth data:', error);
			return signedOut;
		}
	}

	#save() {
		const { token, refreshToken, user } = this.#state;
		const record = isNativeShell() ? { token, refreshToken, user } : { token, user };
		try {
			localStorage.setItem('auth', JSON.stringify(record));
		} catch (error) {
			console.error('[AUTH_STORE] Failed to save auth data to localStorage:', error);
		}
	}
}

export const authStore = new AuthStore();

if (authStore.token) void authStore.validateStoredToken();

window.addEventListener('storage', (event) => {
	if (event.key === 'auth' || event.key === null) authStore.followStorage();
});
// A page that "Back" brings out of the browser's memory has missed those events
window.addEventListener('pageshow', (event) => {
	if (event.persisted) authStore.followStorage();
});
