import { refused } from '../api/failures.ts';
import { apiClient } from '../api/json.ts';

export type OnlineUser = {
	user_id: number;
	username?: string | null;
	email?: string | null;
	/** The page where they were last seen */
	last_path?: string | null;
	last_seen: string;
};

export type ProcessingDocument = {
	document_id: number;
	title?: string | null;
	/** What is being done with it */
	step?: string | null;
	media_type?: string | null;
	user_id: number;
	username?: string | null;
	uploaded_at: string;
};

export type LiveOpsSnapshot = {
	generated_at: string;
	summary: {
		online_users: number;
		processing_documents: number;
		queue_total: number;
		sse_connections: number;
	};
	online_users: OnlineUser[];
	processing_documents: ProcessingDocument[];
	/** Tasks of the local model; each waits in the quick queue or in the batch queue */
	queue: { active: number; reserved: number; quick: number; batch: number; total: number };
};

const UNAVAILABLE = 'Live-ops endpoint unavailable';
/** Older numbers would pass for live ones */
const SILENCE_MS = 10_000;

export async function fetchLiveOps(): Promise<LiveOpsSnapshot> {
	const answer = await apiClient.get<LiveOpsSnapshot | []>('/api/v1/admin/live-ops', {
		silenceMs: SILENCE_MS,
		failure: (response, refusal) =>
			[401, 404].includes(response.status) ? UNAVAILABLE : refused('fetch data')(response, refusal)
	});
	if (Array.isArray(answer)) throw new Error(UNAVAILABLE);
	return answer;
}
