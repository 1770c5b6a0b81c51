import { fetchWithAuth } from '../api/fetch-with-auth.ts';
import { ApiError } from '../api/refusal.ts';
import { getJson } from '../api/json.ts';
import { authStore } from './auth-state.svelte.ts';
import type { User } from './user.ts';

const capitalised = (word: string) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase();

/** Gives a person without a first name one made from the user name. */
export function withName(user: User): User {
	if (user.first_name) return user;
	const name = (user.username ?? '').split('@')[0]!;
	const pieces = name.split(/[._\s]+/).filter(Boolean);
	if (pieces.length < 2) return { ...user, first_name: capitalised(pieces[0] ?? name) };
	const [first, ...rest] = pieces.map(capitalised);
	return { ...user, first_name: first!, last_name: rest.join(' ') };
}

/** The signed-in user with a name to show, asked for only when it isn't held yet. */
export async function getCurrentUser(): Promise<User | null> {
	if (!authStore.isAuthenticated) return null;
	if (authStore.user?.first_name) return authStore.user;
	const { signInId } = authStore;
	try {
		const answer = (await getJson('/api/v1/users/me')) as User | null;
		if (!answer) {
			console.warn('[AUTH_API] getCurrentUser: API returned empty user data');
			return null;
		}
		if (signInId !== authStore.signInId) return null;
		const user = { ...withName(answer), is_superuser: answer.is_superuser === true };
		authStore.setUser(user);
		return user;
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
		const response = await fetchWithAuth('/api/v1/users/me', {
			headers: { 'Content-Type': 'application/json' }
		});
		if (!response.ok) throw new Error(`Failed to fetch user: ${response.statusText}`);
		return await response.json();
	} catch (error) {
		console.error('Error fetching user:', error);
		return null;
	}
}
