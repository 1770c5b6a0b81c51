import { apiUrl } from '#lib/api/addresses.ts';
import { apiClient } from '#lib/api/json.ts';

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

const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/**
 * For links that work without a sign-in: a refusal, even a 401, is an answer to show and says
 * nothing about a session on this device.
 */
async function postLink(path: string, body: unknown, failure: string, options?: RequestInit) {
	const response = await fetch(apiUrl(path), {
		method: 'POST',
		headers: { 'Content-Type': 'application/json', Accept: 'application/json' },
		body: JSON.stringify(body),
		...options
	});
	const answer = await response.json().catch(() => null);
	if (!response.ok) throw new Error(textOf(answer?.detail) || failure);
	return textOf(answer?.detail) || textOf(answer?.message);
}

export type NewAccount = {
	token: string;
	username: string;
	password: string;
	first_name: string;
	last_name: string;
};

export const completeSignup = (account: NewAccount) =>
	postLink('/api/v1/auth/complete-signup', account, 'Failed to complete signup');

/** Answers the backend's words for the success, if it has any. */
export const verifyEmail = (token: string) =>
	postLink('/api/v1/auth/verify-email', { token }, 'Email verification failed.', {
		credentials: 'include'
	});
