import { MEETING_HOST } from '$app/env/public';
import { apiUrl } from '#lib/api/addresses.ts';
import { fetchAnswer } from '#lib/api/fetch-answer.ts';
import { path, query } from '#lib/api/path.ts';
import { UNREACHABLE } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';

/** Making a pass is quick, and until it is there nothing else can be done here */
const TOKEN_MS = 15_000;

export const isSetUp = !!MEETING_HOST;

/**
 * The way from a room's name into the room, which lies on another host. Null when nobody is to be taken
 * there any more: `signal` has ended, or somebody else has signed in.
 */
export async function roomLink(
	{ room: typed, moderator }: { room: string; moderator: boolean },
	signal: AbortSignal
): Promise<URL | null> {
	const room = typed.trim();
	if (!room) throw new Error('Please enter a room name');
	const { token, signInId } = authStore;
	if (!token) throw new Error('No auth token found. Please log in first.');
	let answer: Response;
	let jwt = '';
	try {
		answer = await fetchAnswer(apiUrl('/api/v1/jitsi/token'), {
			method: 'POST',
			signal: AbortSignal.any([signal, AbortSignal.timeout(TOKEN_MS)]),
			headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
			body: JSON.stringify({ room, moderator })
		});
		if (answer.ok) jwt = (await answer.json()).token;
	} catch (failure) {
		if (signal.aborted) return null;
		const why = failure instanceof SyntaxError ? 'The answer could not be read.' : UNREACHABLE;
		throw new Error(`Error: ${why}`, { cause: failure });
	}
	if (!answer.ok) throw new Error(`Backend error: ${answer.status} - ${await answer.text()}`);
	if (signal.aborted || authStore.signInId !== signInId) return null;
	console.log('[JITSI_AUTH_PAGE] Both tokens are there, opening the room');
	const address = MEETING_HOST + path`/${room}` + query({ jwt, quillora_token: token });
	return new URL(address, location.href);
}
