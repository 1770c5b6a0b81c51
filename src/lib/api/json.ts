import { apiUrl } from './addresses.ts';
import { fetchWithAuth } from './fetch-with-auth.ts';
import { ApiError, refusalOf } from './refusal.ts';

async function send(method: string, path: string, failure: string, body?: unknown) {
	const response = await fetchWithAuth(apiUrl(path), {
		method,
		headers: { 'Content-Type': 'application/json' },
		...(body !== undefined && { body: JSON.stringify(body) })
	});
	if (response.ok) return response;
	throw new ApiError(`${failure} ${path}: ${response.statusText}`, response.status);
}

export async function getJson<Answer = unknown>(path: string): Promise<Answer> {
	return (await send('GET', path, 'Failed to fetch')).json();
}

export async function putJson<Answer = unknown>(path: string, body: unknown): Promise<Answer> {
	return (await send('PUT', path, 'Failed to update data on', body)).json();
}

export async function deleteJson(path: string): Promise<void> {
	await send('DELETE', path, 'Failed to delete data on');
}

async function request<Answer>(method: string, path: string, body?: unknown): Promise<Answer> {
	const isForm = body instanceof FormData;
	const response = await fetchWithAuth(path.startsWith('http') ? path : apiUrl(path), {
		method,
		// A form's type carries its boundary, which only the runtime knows
		headers: isForm ? {} : { 'Content-Type': 'application/json' },
		...(body !== undefined && { body: isForm ? body : JSON.stringify(body) })
	});
	if (!response.ok) throw await refusalOf(response);
	return response.status === 204 ? ({} as Answer) : response.json();
}

/** The JSON client: answers the parsed body or throws an `ApiError` in the backend's words. */
export const apiClient = {
	get: <Answer = unknown>(path: string) => request<Answer>('GET', path),
	post: <Answer = unknown>(path: string, body: unknown = {}) => request<Answer>('POST', path, body),
	put: <Answer = unknown>(path: string, body: unknown = {}) => request<Answer>('PUT', path, body),
	patch: <Answer = unknown>(path: string, body: unknown = {}) =>
		request<Answer>('PATCH', path, body),
	postForm: <Answer = unknown>(path: string, form: FormData) => request<Answer>('POST', path, form),
	delete: <Answer = unknown>(path: string) => request<Answer>('DELETE', path)
};
