import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { path } from '#lib/api/path.ts';
import { parseClockTime, type TranscriptSegment } from '#lib/meetings/transcript.ts';

/** What was said in a meeting. */
export class Transcript {
	segments = $state.raw<TranscriptSegment[]>([]);

	#meetingId: string;
	#get: typeof apiClient.get;
	#turn = 0;

	constructor(meetingId: string, get: typeof apiClient.get = apiClient.get) {
		this.#meetingId = meetingId;
		this.#get = get;
	}

	/** Never fails: what was there stays. */
	load = async (): Promise<void> => {
		const turn = ++this.#turn;
		try {
			const answer = await this.#get(path`/api/v1/meetings/${this.#meetingId}/transcript`);
			if (turn !== this.#turn) return;
			this.segments = listIn<TranscriptSegment>(answer).map((segment) => ({
				...segment,
				start_time: segment.start_time || parseClockTime(segment.time)
			}));
		} catch (error) {
			console.error('Error fetching transcript:', error);
		}
	};
}
