import { apiClient } from '../api/json.ts';
import { ApiError } from '../api/refusal.ts';
import { authStore } from './auth-state.svelte.ts';
import { wholeUser, type User, type UserRecord } from './user.ts';

/** The signed-in user, asked for only when nobody has read the record yet. */
export async function getCurrentUser(): Promise<User | null> {
	if (!authStore.isAuthenticated) return null;
	if (authStore.user?.first_name) return authStore.user;
	const { signInId } = authStore;
	try {
		const answer = await apiClient.get<UserRecord | null>('/api/v1/users/me');
		if (!answer) {
			console.warn('[AUTH_API] getCurrentUser: API returned empty user data');
			return null;
		}
		if (signInId !== authStore.signInId) return null;
		authStore.setUser(answer);
		return authStore.user;
	} catch (error) {
		const refused = error instanceof ApiError && [401, 403].includes(error.status);
		if (refused && signInId === authStore.signInId) authStore.clearAuth();
		console.error('[AUTH_API] getCurrentUser: Failed to fetch user:', error);
		return null;
	}
}

/** The user as the backend knows it now, without touching the sign-in. */
export async function fetchUser(): Promise<User | null> {
	try {
		const failure = ({ statusText }: Response) => `Failed to fetch user: ${statusText}`;
		return wholeUser(await apiClient.get<UserRecord>('/api/v1/users/me', { failure }));
	} catch (error) {
		console.error('Error fetching user:', error);
		return null;
	}
}
