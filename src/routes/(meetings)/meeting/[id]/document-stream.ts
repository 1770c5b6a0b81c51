import { apiUrl } from '#lib/api/addresses.ts';
import { path } from '#lib/api/path.ts';

export type DocumentStatus = {
	state?: 'processing' | 'completed' | 'failed' | (string & {});
	step?: string;
	message?: string;
	error?: string;
};

/** A stream that works says something now and then, if only that it is there */
const LONGEST_SILENCE_MS = 60_000;

/**
 * Tells how the work on a document goes, until the function that comes back is called. `onLost`
 * comes when the browser has given the stream up, or when nothing is heard for a minute; a short
 * break it mends by itself.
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
	let silence: ReturnType<typeof setTimeout>;
	const close = () => {
		clearTimeout(silence);
		stream.close();
	};
	const lose = () => {
		close();
		onLost();
	};
	const hear = () => {
		clearTimeout(silence);
		silence = setTimeout(lose, LONGEST_SILENCE_MS);
	};
	hear();
	for (const event of ['connected', 'status', 'heartbeat']) stream.addEventListener(event, hear);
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
		if (stream.readyState === EventSource.CLOSED) lose();
	});
	return close;
}
