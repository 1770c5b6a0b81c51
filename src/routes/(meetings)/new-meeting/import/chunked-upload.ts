/*
 * Cuts a file into parts of fixed size and sends them strictly one after another, since a part
 * starts only when the one before was accepted. Progress is told after each part, and the answer
 * to the last one gives the result.
 */
import {
	isDone,
	resultOf,
	TAKEN,
	uploadChunk,
	type MediaUploadResult,
	type UploadProgress
} from '#lib/meetings/intake/media-upload.ts';

const CHUNK_BYTES = 50 * 1024 * 1024;
const MAX_TRIES = 3;
const FIRST_PAUSE_MS = 2000;

type Upload = {
	file: Blob;
	uploadUrl: string;
	/** Ends the upload for good */
	signal: AbortSignal;
	onProgress?: (progress: UploadProgress) => void;
};

type Surroundings = {
	send: typeof uploadChunk;
	delay: (ms: number) => Promise<unknown>;
};

const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Sends a file part by part, without ever holding it in memory. Each part gets several tries. */
export async function chunkedUpload(
	{ file, uploadUrl, signal, onProgress }: Upload,
	around: Surroundings = { send: uploadChunk, delay }
): Promise<MediaUploadResult> {
	const totalChunks = Math.ceil(file.size / CHUNK_BYTES);
	for (let currentChunk = 1; currentChunk <= totalChunks; currentChunk++) {
		const first = (currentChunk - 1) * CHUNK_BYTES;
		const bytes = file.slice(first, first + CHUNK_BYTES);
		// Kept as a function so that each try sends the same bytes from the same place.
		const send = () => around.send(uploadUrl, { bytes, first, total: file.size }, signal);
		const answer = await sendInTheEnd(send, signal, around.delay);
		const uploadedBytes = first + bytes.size;
		const percentage = Math.round((uploadedBytes / file.size) * 100);
		onProgress?.({ uploadedBytes, percentage, currentChunk, totalChunks });
		if (currentChunk === totalChunks && isDone(answer.status)) return resultOf(answer);
	}
	// Reached by an empty file, which has no parts, or when the last part was merely taken.
	return {};
}

async function sendInTheEnd(
	send: () => Promise<Response>,
	signal: AbortSignal,
	delay: Surroundings['delay']
): Promise<Response> {
	for (let tries = 1; ; tries++) {
		// Also catches an abort that came during the pause.
		signal.throwIfAborted();
		try {
			const answer = await send();
			if (answer.status === TAKEN || isDone(answer.status)) return answer;
			// Lands in the catch below, so a bad status uses up a try just as a lost connection
			// does.
			throw new Error(`Unexpected HTTP status: ${answer.status}`);
		} catch (cause) {
			signal.throwIfAborted();
			console.error(`[chunkedUpload] Try ${tries} of ${MAX_TRIES} failed:`, cause);
			if (tries === MAX_TRIES)
				throw new Error(`Chunk upload failed after ${MAX_TRIES} attempts`, { cause });
			// Doubles from try to try: 2000 ms, then 4000; the third failure throws instead.
			await delay(FIRST_PAUSE_MS * 2 ** (tries - 1));
		}
	}
}
