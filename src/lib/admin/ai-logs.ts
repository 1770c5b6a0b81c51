import { refused } from '../api/failures.ts';
import { apiClient, thinking } from '../api/json.ts';
import { listIn } from '../api/list.ts';
import { path, query } from '../api/path.ts';
import { isMissing } from '../api/refusal.ts';

/** A call as the list has it */
export type AiCall = {
	id: number;
	/** What it was for; without it, `call_site` says where it came from */
	request_type?: string | null;
	call_site?: string | null;
	model?: string | null;
	provider?: string | null;
	success: boolean;
	created_at: string;
	/** In seconds */
	response_time?: number | null;
};

export type AiCallLog = AiCall & {
	system_prompt?: string | null;
	prompt?: string | null;
	messages?: unknown;
	response?: string | null;
	error_message?: string | null;
};

export type AiLogFilters = {
	days: number | null;
	requestType: string;
	model: string;
	provider: string;
	outcome: 'all' | 'true' | 'false';
};

/** What is null is taken from the call itself. */
export type AiLogReplayRequest = {
	model: string | null;
	processing_location: 'local' | 'cloud' | null;
	temperature: number | null;
	system_prompt: string | null;
};

export type AiLogReplayResult = { success: boolean; response?: string; error?: string };

const failure = refused('fetch data');

export async function listAiCalls(filters: AiLogFilters): Promise<AiCall[]> {
	const { days, requestType, model, provider, outcome } = filters;
	const wanted = query({
		days,
		request_type: requestType || null,
		model: model || null,
		provider: provider || null,
		success: outcome === 'all' ? null : outcome
	});
	try {
		return listIn(await apiClient.get(`/api/v1/admin/ai-logs${wanted}`, { failure }), 'items');
	} catch (error) {
		if (isMissing(error)) return [];
		throw error;
	}
}

export const fetchAiCall = (id: number) =>
	apiClient.get<AiCallLog>(path`/api/v1/admin/ai-logs/${id}`, { failure });

export const replayAiCall = (id: number, changes: AiLogReplayRequest) =>
	apiClient.post<AiLogReplayResult>(path`/api/v1/admin/ai-logs/${id}/replay`, changes, {
		...thinking,
		failure: refused('post data', { quoting: true })
	});
