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
	const type = response.headers.get('Content-Type') ?? '';
	try {
		if (type.includes('application/json'))
			return { status, message: refusalText(await response.json()) ?? fallback };
		if (!plainText) return { status, message: unread };
		// A proxy's error page is no message
		const text = type.includes('text/html') ? '' : await response.text();
		return { status, message: text || fallback };
	} catch {
		return { status, message: unread };
	}
}
