import { guestClient } from '#lib/api/json.ts';
import { refusalText } from '#lib/api/refusal.ts';
import type { Atom } from '#lib/capture/atoms/atom.ts';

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

export function submitTryItOut(said: string | Blob): Promise<TryItOutResult> {
	const form = new FormData();
	if (typeof said === 'string') {
		form.set('mode', 'text');
		form.set('text', said);
	} else {
		form.set('mode', 'voice');
		form.set('audio', said, 'capture.webm');
	}
	return guestClient.postForm<TryItOutResult>('/api/v1/try-it-out', form, {
		silenceMs: 180_000,
		failure: ({ status }, { body }) =>
			fixedTexts.get(status) ??
			refusalText(body) ??
			(status === 429
				? 'Rate limit exceeded. Please try again in a moment.'
				: 'Failed to process capture')
	});
}
