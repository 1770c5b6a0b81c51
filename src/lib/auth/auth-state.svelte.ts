import { isNativeShell } from '../platform.ts';
import { decodeJwtPayload, readStoredAuth } from './tokens.ts';
import { wholeUser, type User, type UserRecord } from './user.ts';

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

	/**
	 * Takes renewed tokens. They may be somebody else's: the cookie that renews them belongs to whoever
	 * signed in last, and the tab where that was may not have told it yet.
	 */
	setTokens({ access_token, refresh_token }: TokenResponse) {
		const { userId } = this;
		const token = access_token || null;
		const renewed = { ...this.#state, token };
		const isSomebodyElse = userId !== null && userIdOf(renewed) !== userId;
		const { refreshToken, user } = isSomebodyElse ? signedOut : renewed;
		this.#change({ token, refreshToken: refresh_token ?? refreshToken, user });
		if (isSomebodyElse) this.#newSignIn();
	}

	/** Takes the record as the backend sent it, gaps and all. */
	setUser(record: UserRecord | null) {
		this.#change({ ...this.#state, user: record && wholeUser(record) });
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
		const id = userIdOf(stored);
		const samePerson = stored.token === held.token || (id !== null && id === userIdOf(held));
		if (!samePerson) {
			this.#state = stored;
			return this.#newSignIn();
		}
		// The other tab may not have read the record yet, and the storage grants no rights
		const user = stored.user ?? held.user;
		const is_superuser = held.user?.is_superuser;
		this.#state = { ...stored, user: user && { ...user, is_superuser } };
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
				user:
					user && typeof user === 'object'
						? wholeUser({ ...(user as UserRecord), is_superuser: false })
						: null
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
