import { backend } from './app.ts';
import type { Person } from './world.ts';

/** Sends a request as one test's own person, or as nobody without a token. */
export async function ask(method: string, path: string, body?: unknown, token?: string) {
	const answer = await backend.request(path, {
		method,
		headers: {
			...(body ? { 'Content-Type': 'application/json' } : {}),
			...(token ? { Authorization: `Bearer ${token}` } : {})
		},
		body: body ? JSON.stringify(body) : undefined
	});
	return { status: answer.status, body: JSON.parse((await answer.text()) || 'null') };
}

export async function signIn(username: string, password: string) {
	const form = new URLSearchParams({ username, password });
	const answer = await backend.request('/api/v1/auth/login', { method: 'POST', body: form });
	return { status: answer.status, token: JSON.parse(await answer.text()).access_token as string };
}

type FreshPerson = {
	id: number;
	username: string;
	password: string;
	organizations: { id: number; name: string }[];
	colleagues: { id: number; username: string }[];
};

export async function freshPerson(details: Partial<Person> = {}) {
	const { body } = await ask('POST', '/local/users', details);
	const { token } = await signIn(body.username, body.password);
	return {
		...(body as FreshPerson),
		email: details.email ?? `${body.username}@quillora.test`,
		ask: (method: string, path: string, body?: unknown) => ask(method, path, body, token)
	};
}
