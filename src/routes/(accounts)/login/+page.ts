import { redirect } from '@sveltejs/kit';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = ({ url }) => {
	if (authStore.isAuthenticated && !url.searchParams.has('mcp_auth')) redirect(302, '/');
};
