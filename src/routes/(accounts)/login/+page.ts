import { redirect } from '@sveltejs/kit';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { PageLoad } from './$types';

/** Its own copy of the host page asks for its modules at once, not only when the app runs. */
export const prerender = true;

export const load: PageLoad = ({ url }) => {
	if (authStore.isAuthenticated && !url.searchParams.has('mcp_auth')) redirect(302, '/');
};
