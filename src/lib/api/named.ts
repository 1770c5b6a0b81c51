import { authStore } from '../auth/auth-state.svelte.ts';
import { getApiBase } from './addresses.ts';
import { fetchWithAuth } from './fetch-with-auth.ts';
import { tidied } from './list.ts';

const verbs = {
	GET: { doing: 'Fetching', while: 'fetching', name: 'fetchFromBackend', failed: 'fetch data' },
	POST: { doing: 'Posting to', while: 'posting to', name: 'postToBackend', failed: 'post data' },
	PATCH: {
		doing: 'Patching to',
		while: 'patching to',
		name: 'patchToBackend',
		failed: 'patch data'
	},
	PUT: { doing: 'Putting to', while: 'putting to', name: 'putToBackend', failed: 'put data' },
	DELETE: { doing: 'Deleting', while: 'deleting', name: 'deleteFromBackend', failed: 'delete' }
};
type Method = keyof typeof verbs;

function send(method: Method, path: string, body?: unknown): Promise<Response> {
	console.log(
		`${verbs[method].doing} ${path} with auth token:`,
		authStore.token ? 'Token present' : 'No token'
	);
	const address = `${getApiBase()}/${path.startsWith('api/') ? path : `api/v1/${path}`}`;
	return fetchWithAuth(address, {
		method,
		credentials: 'include',
		...(body !== undefined && {
			headers: { 'Content-Type': 'application/json' },
			body: JSON.stringify(body)
		})
	});
}

/**
 * Reads a list or record. Missing data and a missing sign-in answer an empty list; whoever can't be
 * reached has said nothing, and that is a failure.
 */
export async function fetchFromBackend<Answer = unknown>(path: string): Promise<Answer | []> {
	const response = await send('GET', path);
	if (response.ok) return tidied(await response.json());
	if (response.status === 401) {
		console.error(`Authentication error when fetching ${path} - unauthorized access`);
		return [];
	}
	if (response.status === 404) {
		console.log(`Endpoint ${path} not found`);
		return [];
	}
	const text = await response.text().catch(() => '');
	console.error(`Error fetching ${path}: ${response.status} - ${text}`);
	throw new Error(`Failed to fetch data: ${response.status}`);
}

async function change<Answer>(method: Method, path: string, body?: unknown): Promise<Answer> {
	const verb = verbs[method];
	try {
		const response = await send(method, path, body);
		if (response.status === 401) {
			console.error(`Authentication error when ${verb.while} ${path} - unauthorized access`);
			throw new Error('Authentication required');
		}
		const text = await response.text();
		if (!response.ok) {
			console.error(`Error ${verb.while} ${path}: ${response.status} - ${text}`);
			throw new Error(`Failed to ${verb.failed}: ${response.status} - ${text}`);
		}
		return tidied(JSON.parse(text || '{}'));
	} catch (error) {
		console.error(`Error in ${verb.name} for ${path}:`, error);
		throw error;
	}
}

export const postToBackend = <Answer = unknown>(path: string, body: unknown) =>
	change<Answer>('POST', path, body);
export const patchToBackend = <Answer = unknown>(path: string, body: unknown) =>
	change<Answer>('PATCH', path, body);
export const putToBackend = <Answer = unknown>(path: string, body: unknown) =>
	change<Answer>('PUT', path, body);
export const deleteFromBackend = <Answer = unknown>(path: string) => change<Answer>('DELETE', path);
