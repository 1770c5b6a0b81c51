import { apiClient } from '#lib/api/json.ts';

export type Names = { first_name: string; last_name: string };

export const saveNames = (names: Names) =>
	apiClient.patch('/api/v1/users/me', names, { failure: 'Failed to update profile' });

/** Gets through even when the page is closed right after. */
export const completeOnboarding = () =>
	apiClient.post('/api/v1/users/me/complete-onboarding', {}, { keepalive: true });
