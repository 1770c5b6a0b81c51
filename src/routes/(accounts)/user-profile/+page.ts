import { redirect } from '@sveltejs/kit';
import { apiClient } from '#lib/api/json.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { User } from '#lib/auth/user.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = () => {
	if (!authStore.isAuthenticated) redirect(302, '/login?redirect=/user-profile');
	return { record: readRecord(), signInId: authStore.signInId };
};

async function readRecord(): Promise<User | null> {
	try {
		return await apiClient.get<User>('/api/v1/users/me');
	} catch (error) {
		console.error('[USER_PROFILE] Failed to load profile:', error);
		return null;
	}
}
