/** The backend's words in the body of a refused answer: `detail`, else `message`, if any. */
export function refusalText(body: unknown): string | undefined {
	if (!body || typeof body !== 'object') return;
	const { detail, message } = body as { detail?: unknown; message?: unknown };
	const words = detail ?? message;
	if (typeof words === 'string') return words || undefined;
	if (!Array.isArray(words)) return;
	const texts = words.map((entry) => (typeof entry === 'string' ? entry : entry?.msg));
	return texts.filter((text) => typeof text === 'string' && text).join('. ') || undefined;
}

/** A refused request, with the parsed body when it was JSON. */
export class ApiError extends Error {
	name = 'ApiError';
	status: number;
	body: unknown;

	constructor(message: string, status: number, body: unknown = null) {
		super(message);
		this.status = status;
		this.body = body;
	}
}

function parsed(text: string): unknown {
	try {
		return JSON.parse(text);
	} catch {
		return null;
	}
}

export function refusalOf({ status, statusText }: Response, text: string): ApiError {
	const body = parsed(text);
	const message = refusalText(body) || statusText || `Request failed (${status})`;
	return new ApiError(message, status, body);
}

export const UNREACHABLE = "Can't reach Quillora. Check your internet connection and try again.";

/** What a failure says of itself, else the given text. */
export function messageOf(failure: unknown, otherwise: string): string {
	// The parser's complaint about an answer that is no JSON, such as a hotel's own sign-in page
	if (failure instanceof SyntaxError) return otherwise;
	// The runtime's way of saying that the request could not be made
	if (failure instanceof TypeError) return UNREACHABLE;
	return (failure instanceof Error && failure.message) || otherwise;
}
