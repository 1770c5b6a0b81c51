import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { getCurrentUser } from '#lib/auth/current-user.ts';
import type { PageLoad } from './$types';

/** The wizard greets people by name and resumes for its owner alone, so it waits for the user. */
export const load: PageLoad = async () => {
	await getCurrentUser();
	return { userId: authStore.userId };
};
