import { refusalText } from '../api/refusal.ts';

/** What sign-in and token refresh throw when the backend refuses. */
export type AuthFailure = { status: number; message: string };

/** The backend's own words for a refusal where it has some. */
export async function failureOf(
	response: Response,
	fallback: string,
	{ plainText }: { plainText: boolean }
): Promise<AuthFailure> {
	const { status, statusText } = response;
	const unread = plainText ? statusText || fallback : `${fallback} with status: ${status}`;
	const isJson = response.headers.get('Content-Type')?.includes('application/json');
	try {
		if (isJson) return { status, message: refusalText(await response.json()) ?? fallback };
		return { status, message: plainText ? (await response.text()) || fallback : unread };
	} catch {
		return { status, message: unread };
	}
}
