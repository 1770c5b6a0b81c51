import { goto } from '$app/navigation';
import { logout } from '#lib/auth/session.ts';

/** Signs out and shows the login page, whatever becomes of the request. */
export async function logoutAction(): Promise<void> {
	try {
		// While the sign-in still holds, so that the other side hears of it
		if (window.__qlCallActive)
			await (await import('../calls/call-service.svelte.ts')).callService.hangUp();
		await logout();
	} catch (error) {
		console.error('Error during logout:', error);
	}
	// The route guard has just set out for "/login?redirect=..."; the later navigation wins
	await goto('/login');
}
