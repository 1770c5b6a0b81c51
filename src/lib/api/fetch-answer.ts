const READ_MS = 60_000;
/** Some changes wait for an AI */
const CHANGE_MS = 300_000;

/**
 * Some browsers wait for ever for a backend that takes a request and says nothing; here that becomes a
 * failed connection. Once the answer begins it may take its time, and so may an upload.
 */
export async function fetchAnswer(address: string, options: RequestInit = {}): Promise<Response> {
	const { method = 'GET', body, signal } = options;
	if (body instanceof FormData) return fetch(address, options);
	const limit = new AbortController();
	const timer = setTimeout(
		() => limit.abort(new TypeError('The server does not answer')),
		method === 'GET' ? READ_MS : CHANGE_MS
	);
	try {
		const signals = signal ? [signal, limit.signal] : [limit.signal];
		return await fetch(address, { ...options, signal: AbortSignal.any(signals) });
	} finally {
		clearTimeout(timer);
	}
}
