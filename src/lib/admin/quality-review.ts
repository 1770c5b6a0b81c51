import { apiClient } from '../api/json.ts';
import { path } from '../api/path.ts';
import { refusalText } from '../api/refusal.ts';

/** People who correct what the transcription of a meeting misheard. */
export const qualityReviewApi = {
	/** Answers whether they may see the meeting from now on. */
	setPermission: (meetingId: number | string, allowed: boolean) =>
		apiClient.put<{ allowed?: boolean }>(
			path`/api/v1/meetings/${meetingId}/quality-review-permission`,
			{ allowed },
			{
				failure: ({ statusText }, { body }) =>
					refusalText(body) || statusText || 'Quality review request failed'
			}
		)
};
