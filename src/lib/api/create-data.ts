import { authStore } from '../auth/auth-state.svelte.ts';
import { getTimeZone } from '../auth/tokens.ts';
import { apiUrl } from './addresses.ts';
import { fetchAnswer } from './fetch-answer.ts';
import { fetchWithAuth, sendWithToken } from './fetch-with-auth.ts';
import { tidied } from './list.ts';

const SHORT_MS = 10_000;
const LONG_MS = 3_600_000;

const isTimeout = (error: unknown) =>
	error instanceof DOMException && (error.name === 'TimeoutError' || error.name === 'AbortError');

/**
 * Posts a new record and answers what the backend made of it. Throws texts meant for the user.
 * One deadline covers the first try and the one after a renewed token.
 */
export async function createData<Answer = unknown>(
	path: string,
	body: Record<string, unknown>,
	asForm = false,
	request: (address: string, options: RequestInit) => Promise<Response> = fetchAnswer
): Promise<Answer> {
	const isAuthPath = /\/auth\/(login|signup|refresh)/.test(path);
	let signal: AbortSignal | undefined;
	const headers = new Headers();
	const zone = getTimeZone();
	if (asForm) {
		headers.set('Content-Type', 'application/x-www-form-urlencoded');
		headers.set('Accept', 'application/json');
	} else {
		headers.set('Content-Type', 'application/json');
		if (zone) headers.set('X-User-Timezone', zone);
	}
	const fields = () =>
		new URLSearchParams(Object.entries(body).map(([key, value]) => [key, String(value)]));
	const send = (bearer: string | null) => {
		// From here on: a token that has to be renewed first takes nothing off the time
		signal ??= AbortSignal.timeout(/\/upload|\/media/.test(path) ? LONG_MS : SHORT_MS);
		if (bearer) headers.set('Authorization', `Bearer ${bearer}`);
		return request(apiUrl(path), {
			method: 'POST',
			headers,
			body: asForm ? fields().toString() : JSON.stringify(body),
			credentials: 'include',
			mode: 'cors',
			signal
		});
	};

	try {
		const response = await (isAuthPath ? send(authStore.token) : sendWithToken(send));
		if (!response.ok) throw new Error(await refusedCreation(path, response));
		return tidied(await response.json());
	} catch (error) {
		if (!isTimeout(error)) throw error;
		const text = `Request to ${path} timed out. Please try again.`;
		throw new Error(text, { cause: error });
	}
}

function textForStatus(path: string, { status, statusText }: Response): string {
	if (status === 401 || status === 403)
		return 'Authentication failed. Please check your credentials.';
	if (status === 422) return 'Invalid data format. Please check your input.';
	if (status === 409) return 'A resource conflict occurred. The item might already exist.';
	if (status >= 500) return 'Server error. Please try again later.';
	return `Failed to create data on ${path}: ${statusText}`;
}

type Issue = string | { loc?: (string | number)[]; msg?: string };

const issueText = (issue: Issue) =>
	typeof issue === 'string' ? issue : `${(issue.loc ?? []).join('.')}: ${issue.msg}`;

async function refusedCreation(path: string, response: Response): Promise<string> {
	const fixed = textForStatus(path, response);
	try {
		if (!response.headers.get('Content-Type')?.includes('application/json')) {
			const text = await response.text();
			console.error('[CREATE_DATA] API Error Text:', text);
			// A proxy's error page is no text for the user
			return text && text.length < 500 && !/^\s*</.test(text) ? text : fixed;
		}
		const body = await response.json();
		console.error('[CREATE_DATA] API Error Response:', body);
		const words = body?.detail ?? body?.error ?? body?.message;
		if (Array.isArray(words)) return `Validation error: ${words.map(issueText).join('; ')}`;
		return typeof words === 'string' && words ? words : fixed;
	} catch (error) {
		console.error('[CREATE_DATA] Error parsing API error response:', error);
		return fixed;
	}
}

/** Uploads one file with its fields; throws texts meant for the user. */
export async function uploadFile<Answer = unknown>(
	path: string,
	file: Blob,
	fields: Record<string, unknown> = {}
): Promise<Answer> {
	const form = new FormData();
	form.append('file', file);
	for (const [name, value] of Object.entries(fields)) form.append(name, String(value));
	const deadline = new AbortController();
	const timer = setTimeout(() => deadline.abort(), LONG_MS);
	try {
		const response = await fetchWithAuth(apiUrl(path), {
			method: 'POST',
			body: form,
			credentials: 'include',
			signal: deadline.signal
		}).finally(() => clearTimeout(timer));
		if (!response.ok) throw new Error(`Failed to upload file to ${path}: ${response.statusText}`);
		return tidied(await response.json());
	} catch (error) {
		if (!deadline.signal.aborted) throw error;
		throw new Error(
			`File upload to ${path} timed out after 1 hour. Please try with a smaller file or check your connection.`,
			{ cause: error }
		);
	}
}
