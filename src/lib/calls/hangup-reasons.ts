import { fetchWithAuth } from '../api/fetch-with-auth.ts';
import { apiUrl } from '../api/addresses.ts';

const ASK_AGAIN_MS = 60_000;

let answer: { supported: boolean; at: number } | undefined;
let asking: Promise<boolean> | undefined;

/**
 * Whether the backend takes reasons for a hang-up. One that does refuses a reason longer than any it
 * knows before it looks for the call; another only misses the call.
 */
export async function supportsHangupReason(): Promise<boolean> {
	if (answer && (answer.supported || Date.now() - answer.at < ASK_AGAIN_MS))
		return answer.supported;
	return (asking ??= ask().finally(() => (asking = undefined)));
}

async function ask(): Promise<boolean> {
	try {
		const { status } = await fetchWithAuth(apiUrl('/api/v1/calls/-1/hangup'), {
			method: 'POST',
			// The end of a call without sound waits for this
			silenceMs: 5000,
			headers: { 'Content-Type': 'application/json' },
			body: JSON.stringify({ reason: 'x'.repeat(65) })
		});
		answer = { supported: status === 422, at: Date.now() };
		return answer.supported;
	} catch {
		return false;
	}
}

export function resetHangupReasonSupport() {
	answer = undefined;
	asking = undefined;
}
