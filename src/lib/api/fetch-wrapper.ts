import { authStore } from '../auth/auth-state.svelte.ts';
import { getTimeZone } from '../auth/tokens.ts';
import { getShellPlatform, isNativeShell } from '../platform.ts';
import { isApiRequestUrl } from './addresses.ts';

const addressOf = (input: RequestInfo | URL) =>
	input instanceof Request ? input.url : String(input);

/** A global `fetch` that adds what the backend expects to requests that lack it, and nothing elsewhere. */
export function createApiFetch(plainFetch: typeof fetch): typeof fetch {
	const platform = getShellPlatform();
	const platformName = isNativeShell() ? (platform === 'web' ? 'native' : platform) : null;

	return function apiFetchWrapper(input, options) {
		const address = addressOf(input);
		if (!isApiRequestUrl(address)) return plainFetch.call(window, input, options);

		const given = options?.headers ?? (input instanceof Request ? input.headers : undefined);
		const headers = new Headers(given);
		const add = (name: string, value: string | null) => {
			if (value && !headers.has(name)) headers.set(name, value);
		};
		add('X-User-Timezone', getTimeZone());
		add('X-Client-Platform', platformName);
		// The refresh answers for itself; an access token would only confuse it
		if (!address.includes('/auth/refresh')) {
			add('Authorization', authStore.token && `Bearer ${authStore.token}`);
		}
		return input instanceof Request
			? plainFetch.call(window, new Request(input, { ...options, headers }))
			: plainFetch.call(window, input, { ...options, headers });
	};
}
