import { ConnectionError } from './refusal.ts';

const READ_MS = 60_000;
/** Some changes wait for an AI */
const CHANGE_MS = 300_000;

/** Marks an answer that the service worker gave because the backend was out of reach. */
export const UNREACHED_HEADER = 'X-QL-Unreached';

export type AnswerOptions = RequestInit & {
	/** How long the backend may take to begin its answer */
	silenceMs?: number;
};

function patience({ method = 'GET', body, silenceMs }: AnswerOptions): number | undefined {
	if (silenceMs) return silenceMs;
	// An upload may take its time
	if (body instanceof FormData) return;
	return method === 'GET' ? READ_MS : CHANGE_MS;
}

/**
 * Every request to the backend ends here. Whatever keeps an answer from coming becomes a
 * `ConnectionError`: no network, or a backend that takes a request and says nothing.
 */
export async function fetchAnswer(address: string, options: AnswerOptions = {}): Promise<Response> {
	const { silenceMs: _, signal, ...request } = options;
	const limit = new AbortController();
	const limitMs = patience(options);
	const timer = limitMs && setTimeout(() => limit.abort(new ConnectionError()), limitMs);
	try {
		const signals = signal ? [signal, limit.signal] : [limit.signal];
		const response = await fetch(address, { ...request, signal: AbortSignal.any(signals) });
		if (response.headers.has(UNREACHED_HEADER)) throw new ConnectionError();
		return response;
	} catch (error) {
		// Browsers have no other name for a failed connection
		if (error instanceof TypeError && !(error instanceof ConnectionError))
			throw new ConnectionError(error);
		throw error;
	} finally {
		clearTimeout(timer);
	}
}
