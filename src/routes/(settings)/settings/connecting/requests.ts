import type { RequestOptions } from '#lib/api/json.ts';
import { ApiError, refusalText } from '#lib/api/refusal.ts';

/** A refusal in the backend's words, or in these when it has none. */
export const otherwise = (text: string): RequestOptions => ({
	failure: (_response, { body }) => refusalText(body) || text
});

/** The provider is asked while somebody waits. */
export const fetchingElsewhere = { silenceMs: 90_000 } satisfies RequestOptions;

/** What has gone already needn't be removed, as after an answer that got lost. */
export async function removed(request: Promise<unknown>): Promise<true> {
	try {
		await request;
	} catch (failure) {
		if (!(failure instanceof ApiError) || failure.status !== 404) throw failure;
	}
	return true;
}
