import { apiUrl } from '../../api/addresses.ts';
import { fetchAnswer } from '../../api/fetch-answer.ts';
import { sendWithToken } from '../../api/fetch-with-auth.ts';
import { apiClient } from '../../api/json.ts';
import { query } from '../../api/path.ts';
import { detailOf } from '../../api/refusal.ts';
import { authStore } from '../../auth/auth-state.svelte.ts';
import { holdReload } from '../../busy.ts';

/** What the backend made of an upload; each of them names the meeting. */
export type MediaUploadResult = {
	meeting_id?: number | null;
	document_id?: number | null;
	uuid?: string | null;
};

/** What is told about a file beside its bytes; members without a value are left out. */
type AboutMedia = Record<string, string | number | undefined>;

export type UploadProgress = {
	uploadedBytes: number;
	/** Bytes that go out at once, when a line was too slow for the usual ones */
	partBytes?: number;
	/** Whole */
	percentage: number;
	/** Parts that have arrived */
	currentChunk: number;
	totalChunks: number;
};

const CHUNK_MS = 120_000;

export const TAKEN = 308;
export const isDone = (status: number) => status === 200 || status === 201;

/** What the answer to the last part says; the file has arrived even when it says nothing. */
export const resultOf = (answer: Response): Promise<MediaUploadResult> =>
	answer.json().catch(() => ({}));

/** Longer ones would make an address that servers refuse; some letters take nine there. */
const MOST_LETTERS = 400;

export const fitAddress = (text: string) => [...text].slice(0, MOST_LETTERS).join('');

/** Where the parts of one file go. The backend knows the file by this address. */
export function chunkedUploadUrl(
	filename: string,
	{ title, description, ...about }: AboutMedia & { title: string; description: string }
) {
	const texts = { title: fitAddress(title), description: fitAddress(description) };
	return apiUrl(`/api/v1/media/upload-chunked${query({ filename, ...texts, ...about })}`);
}

type Chunk = { bytes: Blob; first: number; total: number };

/** Sends one part, and once more with a renewed token when it is refused; answers any status. */
export function uploadChunk(
	uploadUrl: string,
	{ bytes, first, total }: Chunk,
	signal: AbortSignal
): Promise<Response> {
	return sendWithToken((token) =>
		fetchAnswer(uploadUrl, {
			method: 'PUT',
			headers: {
				'Content-Type': 'application/octet-stream',
				'Content-Range': `bytes ${first}-${first + bytes.size - 1}/${total}`,
				...(token && { Authorization: `Bearer ${token}` })
			},
			credentials: 'include',
			body: bytes,
			signal,
			silenceMs: CHUNK_MS
		})
	);
}

/** Sends a small file or a recording as a whole. */
export function uploadMedia(file: File, about: AboutMedia): Promise<MediaUploadResult> {
	const form = new FormData();
	form.append('file', file);
	for (const [name, value] of Object.entries(about))
		if (value !== undefined) form.append(name, String(value));
	return apiClient.postForm('/api/v1/media/upload', form, {
		failure: ({ status }, { body }) => detailOf(body) || `Upload failed with status ${status}`
	});
}

/**
 * Runs an upload that ends with the sign-in under which it began: nothing of it goes out in the name
 * of somebody else. Until then no reload comes between.
 */
export async function uploadAsOne<Result>(
	run: (signal: AbortSignal) => Promise<Result>
): Promise<Result> {
	const end = new AbortController();
	const stop = authStore.onUserChange(() =>
		end.abort(new Error('The upload ended with your sign-in. Please start it again.'))
	);
	const release = holdReload('upload');
	try {
		return await run(end.signal);
	} finally {
		stop();
		release();
	}
}
