import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { getCurrentUser } from '#lib/auth/current-user.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = () => {
	// The name that the wizard greets with may come a moment later
	void getCurrentUser();
	return { userId: authStore.userId };
};
