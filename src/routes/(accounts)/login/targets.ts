import { failureText } from '#lib/accounts/failure-text.ts';
import { getApiBase } from '#lib/api/addresses.ts';

export function mcpCallbackUrl(id: string): string {
	const origin = URL.parse(getApiBase())?.origin ?? '';
	return `${origin}/mcp/oauth/callback?mcp_auth=${encodeURIComponent(id)}`;
}

const runsHere = ['javascript:', 'data:', 'vbscript:', 'blob:'];

/** Clients have schemes of their own, but none may run script in our page. */
export function isSafeHandOff(address: string): boolean {
	const url = URL.parse(address, location.href);
	return !!url && !runsHere.includes(url.protocol);
}

const trouble = 'Quillora is having trouble right now. Please try again in a moment.';
const textForStatus: Record<number, string> = {
	401: 'Incorrect username or password. Check for typos, and use the eye icon to see what you typed.',
	429: 'Too many login attempts. Please wait a minute and try again.',
	500: trouble,
	502: trouble,
	503: trouble,
	504: trouble
};

export function loginErrorMessage(failure: unknown): string {
	const unverified = (failure as { status?: number } | null)?.status === 403;
	return failureText(
		failure,
		textForStatus,
		unverified
			? 'Please verify your email address before logging in. Check your inbox for the verification link.'
			: 'Login failed. Please try again.'
	);
}
