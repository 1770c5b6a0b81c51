import { apiUrl } from '#lib/api/addresses.ts';
import { path } from '#lib/api/path.ts';

export type DocumentStatus = {
	state?: 'processing' | 'completed' | 'failed' | (string & {});
	step?: string;
	message?: string;
	error?: string;
};

/**
 * Tells how the work on a document goes, until the function that comes back is called. `onLost`
 * comes when the browser has given the stream up; a short break it mends by itself.
 */
export function followDocument(
	documentId: number | string,
	onStatus: (status: DocumentStatus) => void,
	onLost: () => void
): () => void {
	const stream = new EventSource(apiUrl(path`/api/v1/documents/${documentId}/stream`), {
		// It can carry no token, so the backend knows it by a cookie
		withCredentials: true
	});
	stream.addEventListener('status', ({ data }: MessageEvent<string>) => {
		let status: DocumentStatus | null;
		try {
			status = JSON.parse(data);
		} catch {
			return;
		}
		if (status) onStatus(status);
	});
	stream.addEventListener('error', () => {
		if (stream.readyState === EventSource.CLOSED) onLost();
	});
	return () => stream.close();
}
