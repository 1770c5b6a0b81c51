import type { HlsConfig } from 'hls.js';
import { getApiBase, mayCarrySignIn } from '../../api/addresses.ts';
import { tokenRefreshManager } from '../../auth/refresh.ts';

/** Prepares each request of a stream player, which sends no sign-in by itself. */
export type StreamRequests = (playlist: string) => NonNullable<HlsConfig['xhrSetup']>;

const tokenOf = (playlist: string) =>
	URL.parse(playlist, location.href)?.searchParams.get('token') ?? null;

/** A token that the address has already stays. */
export function withMediaToken(address: string, token: string): string {
	const url = URL.parse(address, getApiBase() || location.href);
	if (!url) return address;
	if (!url.searchParams.has('token')) url.searchParams.set('token', token);
	return url.href;
}

/** Whatever the playlist names gets its token; without one the sign-in goes to our own hosts. */
export const signedRequests: StreamRequests = (playlist) => {
	const token = tokenOf(playlist);
	if (token) return (request, address) => request.open('GET', withMediaToken(address, token));
	return async (request, address) => {
		if (!mayCarrySignIn(address)) return;
		// For each request anew: a recording may be longer than a sign-in token lives
		const signIn = await tokenRefreshManager.getValidToken();
		request.open('GET', address);
		request.withCredentials = true;
		if (signIn) request.setRequestHeader('Authorization', `Bearer ${signIn}`);
	};
};

/** The playlist's token goes to what lies beside it, and nothing else to anybody. */
export const ownRequests: StreamRequests = (playlist) => {
	const token = tokenOf(playlist);
	const folder = new URL('.', new URL(playlist, location.href)).href;
	return (request, address) => {
		if (token && address.startsWith(folder)) request.open('GET', withMediaToken(address, token));
	};
};
