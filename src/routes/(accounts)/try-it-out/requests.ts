import { apiUrl } from '#lib/api/addresses.ts';
import { ApiError, refusalText } from '#lib/api/refusal.ts';
import type { Atom } from '#lib/capture/atom.ts';

/** A thought that is nobody's yet. */
export type TryOutAtom = Pick<Atom, 'id' | 'atom_type' | 'title' | 'suggested_actions'> & {
	content?: string;
	/** 0 to 1 */
	confidence?: number;
};

export type TryItOutResult = {
	/** Claims the capture after a sign-in */
	temp_id?: string;
	atoms?: TryOutAtom[];
	latency_ms?: number;
};

const fixedTexts = new Map([
	[413, 'Audio too long. Please try a shorter recording.'],
	[503, 'Try It Out demo is currently unavailable. Please try again later.']
]);

/** A plain request: visitors have no session that a refusal could end. */
export async function submitTryItOut(said: string | Blob): Promise<TryItOutResult> {
	const form = new FormData();
	if (typeof said === 'string') {
		form.set('mode', 'text');
		form.set('text', said);
	} else {
		form.set('mode', 'voice');
		form.set('audio', said, 'capture.webm');
	}
	const response = await fetch(apiUrl('/api/v1/try-it-out'), { method: 'POST', body: form });
	const answer = await response.json().catch(() => null);
	if (response.ok && answer) return answer;

	const { status } = response;
	const otherwise =
		status === 429
			? 'Rate limit exceeded. Please try again in a moment.'
			: 'Failed to process capture';
	throw new ApiError(fixedTexts.get(status) ?? refusalText(answer) ?? otherwise, status);
}
