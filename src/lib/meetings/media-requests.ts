import { apiClient } from '../api/json.ts';
import { path } from '../api/path.ts';
import type { MediaProcessingStatus } from './media-status.ts';

/** An upload is known by its public id or by the number of its document. */
export const isMediaUuid = (key: string) => key.includes('-');

export const fetchMediaStatus = (key: string) =>
	apiClient.get<MediaProcessingStatus>(
		isMediaUuid(key)
			? path`/api/v1/media/${key}/status`
			: path`/api/v1/media/document/${key}/status`,
		{
			failure: ({ status }) =>
				`Failed to get processing status (HTTP ${status}). Please try again later.`
		}
	);

/** What a refusal says is the answer's bare text. */
const start = (address: string, body: object | null) =>
	apiClient.post(address, body, { failure: (_response, { text }) => text });

/** Processes an upload again, with other settings when there are some. */
export const reprocessMedia = (key: string, processing_config?: object) =>
	start(path`/api/v1/media/${key}/reprocess`, { force: true, processing_config });

/** The same from the page of a meeting, where an upload with a public id keeps its settings. */
export const processAgain = (key: string, processing_config?: object) =>
	isMediaUuid(key)
		? start(path`/api/v1/media/direct-process/${key}`, null)
		: reprocessMedia(key, processing_config);
