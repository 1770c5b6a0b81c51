import { apiClient, guestClient } from '#lib/api/json.ts';
import { tokenRefreshManager } from '#lib/auth/refresh.ts';

/**
 * Sent once, with a token that holds: a refusal speaks of the password, where `apiClient` would take it
 * for the end of the sign-in.
 */
export async function changePassword(current_password: string, new_password: string) {
	const token = await tokenRefreshManager.getValidToken();
	await guestClient.post(
		'/api/v1/auth/change-password',
		{ current_password, new_password },
		{ headers: { Authorization: `Bearer ${token}` }, credentials: 'include' }
	);
}

export type DeletionStatus = { pending: boolean; scheduled_for: string | null };

const failure = ({ status }: Response) => `Request failed (${status})`;

export async function fetchDeletionStatus(): Promise<DeletionStatus> {
	const answer = await apiClient.get<Partial<DeletionStatus>>('/api/v1/users/me/deletion-status');
	const pending = !!answer.pending;
	return { pending, scheduled_for: (pending && answer.scheduled_for) || null };
}

export async function requestDeletion(reason: string): Promise<DeletionStatus> {
	const { scheduled_for = null } = await apiClient.post<Partial<DeletionStatus>>(
		'/api/v1/users/me/request-deletion',
		{ reason: reason || null },
		{ failure }
	);
	return { pending: true, scheduled_for };
}

export async function cancelDeletion(): Promise<DeletionStatus> {
	await apiClient.post('/api/v1/users/me/cancel-deletion', null, { failure });
	return { pending: false, scheduled_for: null };
}
