import { redirect } from '@sveltejs/kit';
import { query } from '#lib/api/path.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { PageLoad } from './$types';

export const load: PageLoad = ({ url }) => {
	const token = url.searchParams.get('token');
	const email = url.searchParams.get('email');
	if (token && email) return { token, email };
	if (authStore.isAuthenticated) redirect(302, '/');
	const message =
		'Accounts are set up from an invitation link. Check your email for yours, or log in.';
	redirect(302, `/login${query({ message, temp_id: url.searchParams.get('temp_id') })}`);
};
