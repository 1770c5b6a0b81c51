import { authStore } from '../auth/auth-state.svelte.ts';
import { redirect, type LoadEvent } from '@sveltejs/kit';

export type AdminAccess = { authenticated: boolean; isAdmin: boolean };

/**
 * The load of the operators' pages. It only steers people away: the backend refuses whoever has no
 * business there, and the route guard leads those who are signed out to the login page.
 */
export const loadAdminAccess =
	(page?: string) =>
	({ depends }: Pick<LoadEvent, 'depends'>): AdminAccess => {
		depends('app:auth');
		if (!authStore.isAuthenticated) {
			if (page) console.log(`Not authenticated in ${page} load function`);
			return { authenticated: false, isAdmin: false };
		}
		if (authStore.user?.is_superuser === true) return { authenticated: true, isAdmin: true };
		console.warn('User is not an admin, redirecting to home');
		// Counts only when somebody really goes there, not when a link is loaded ahead
		redirect(307, '/');
	};
