import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { LayoutLoad } from './$types';

export const ssr = false;

export const load: LayoutLoad = async () => {
	const authenticated = authStore.isAuthenticated;
	return {
		authenticated,
		// Loaded beside the page's data, so that both appear together
		chrome: authenticated ? await import('#lib/shell/chrome.ts') : null
	};
};
