import { apiUrl } from '#lib/api/addresses.ts';
import { fetchWithAuth } from '#lib/api/fetch-with-auth.ts';

export type Names = { first_name: string; last_name: string };

export async function saveNames(names: Names): Promise<void> {
	const response = await fetchWithAuth(apiUrl('/api/v1/users/me'), {
		method: 'PATCH',
		headers: { 'Content-Type': 'application/json' },
		credentials: 'include',
		body: JSON.stringify(names)
	});
	if (!response.ok) throw new Error('Failed to update profile');
}

export async function completeOnboarding(): Promise<void> {
	const response = await fetchWithAuth(apiUrl('/api/v1/users/me/complete-onboarding'), {
		method: 'POST',
		credentials: 'include',
		// Gets through even when the page is closed right after
		keepalive: true
	});
	if (!response.ok) throw new Error(`HTTP ${response.status}`);
}
