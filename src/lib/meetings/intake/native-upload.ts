import { androidRecorder, type NativeRecording } from './android-recorder.ts';
import {
	isDone,
	resultOf,
	TAKEN,
	uploadChunk,
	type MediaUploadResult,
	type UploadProgress
} from './media-upload.ts';

const CHUNK_BYTES = 8 * 1024 * 1024;

const EMPTY_CHUNK = 'Android recorder returned an empty upload chunk';

/** Whether an upload failed because its recording no longer lies on the phone. */
export const isRecordingGone = (message: string) =>
	message.includes('does not exist') || message.includes(EMPTY_CHUNK);

/** Some web views are too old to decode it themselves. */
function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
	const text = atob(base64);
	const bytes = new Uint8Array(text.length);
	for (let i = 0; i < text.length; i++) bytes[i] = text.charCodeAt(i);
	return bytes;
}

type Upload = {
	recording: Pick<NativeRecording, 'path' | 'sizeBytes'>;
	uploadUrl: string;
	/** Ends the upload */
	signal: AbortSignal;
	onProgress?: (progress: UploadProgress) => void;
};

/** Sends a recording piece by piece. Each is tried once: whoever has a queue tries again later. */
export async function uploadNativeRecording(
	{ recording: { path, sizeBytes: total }, uploadUrl, signal, onProgress }: Upload,
	read = androidRecorder.readRecordingChunk,
	send = uploadChunk
): Promise<MediaUploadResult> {
	const totalChunks = Math.ceil(total / CHUNK_BYTES);
	for (let first = 0, currentChunk = 1; first < total; currentChunk++) {
		const left = total - first;
		const { data } = await read({ path, offset: first, length: Math.min(CHUNK_BYTES, left) });
		const bytes = bytesOf(data);
		if (!bytes.length) throw new Error(EMPTY_CHUNK);
		if (bytes.length > left)
			throw new Error('Android recorder returned more bytes than expected during upload');

		const answer = await send(uploadUrl, { bytes, first, total }, signal);
		const { status } = answer;
		if (status !== TAKEN && !isDone(status)) throw new Error(`Unexpected HTTP status: ${status}`);
		first += bytes.length;
		const percentage = Math.round((first / total) * 100);
		onProgress?.({ uploadedBytes: first, percentage, currentChunk, totalChunks });
		if (first === total && isDone(status)) return resultOf(answer);
	}
	throw new Error('Chunked native upload finished without a final success response');
}
