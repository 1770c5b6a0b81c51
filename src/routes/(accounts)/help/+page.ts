import { apiUrl } from '#lib/api/addresses.ts';
import { fetchWithAuth } from '#lib/api/fetch-with-auth.ts';
import { listIn } from '#lib/api/list.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { AppNotification } from '#lib/notifications/notifications.ts';
import type { PageLoad } from './$types';

export type HelpData = { notifications: AppNotification[]; error?: string };

/** The page doesn't wait for what only its header shows. */
export const load: PageLoad = () => ({ account: readAccount() });

async function readAccount(): Promise<HelpData> {
	if (!authStore.isAuthenticated) return { notifications: [] };
	try {
		const response = await fetchWithAuth(apiUrl('/api/v1/notifications'), {
			credentials: 'include'
		});
		const body = response.ok ? await response.text() : '';
		return { notifications: listIn(JSON.parse(body || '[]')) };
	} catch (error) {
		console.error('Error in load function:', error);
		return { notifications: [], error: 'Could not load data.' };
	}
}
