import { apiClient, guestClient } from '#lib/api/json.ts';
import { detailOf, refusalText } from '#lib/api/refusal.ts';

/** Any success will do, with or without a body. */
async function postForSuccess(path: string, body: unknown): Promise<void> {
	try {
		await apiClient.post(path, body);
	} catch (failure) {
		if (!(failure instanceof SyntaxError)) throw failure;
	}
}

export const requestPasswordReset = (email: string) =>
	postForSuccess('/api/v1/auth/forgot-password', { email: email.trim().toLowerCase() });

export const resetPassword = (token: string, new_password: string) =>
	postForSuccess('/api/v1/auth/reset-password', { token, new_password });

export type NewAccount = {
	token: string;
	username: string;
	password: string;
	first_name: string;
	last_name: string;
};

export const completeSignup = (account: NewAccount) =>
	guestClient.post('/api/v1/auth/complete-signup', account, {
		failure: (_, { body }) => detailOf(body) || 'Failed to complete signup'
	});

/** Answers the backend's words for the success, if it has any. */
export async function verifyEmail(token: string): Promise<string> {
	const answer = await guestClient.post(
		'/api/v1/auth/verify-email',
		{ token },
		{
			credentials: 'include',
			failure: (_, { body }) => detailOf(body) || 'Email verification failed.'
		}
	);
	return refusalText(answer) ?? '';
}
