import { androidRecorder, type NativeRecording } from './android-recorder.ts';
import { chunkedUpload, type Course, type Surroundings } from './chunked-upload.ts';
import type { MediaUploadResult, UploadProgress } from './media-upload.ts';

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

/** A recording that may be on its way already. */
export type RecordingUpload = Pick<NativeRecording, 'path' | 'sizeBytes'> & {
	uploadUrl: string;
} & Partial<Pick<UploadProgress, 'uploadedBytes' | 'partBytes'>>;

/** Sends a recording, which is read from the phone part by part. */
export async function uploadNativeRecording(
	{ path, sizeBytes: size, uploadUrl, uploadedBytes: arrived = 0, partBytes }: RecordingUpload,
	course: Course,
	read = androidRecorder.readRecordingChunk,
	around?: Surroundings
): Promise<MediaUploadResult> {
	async function slice(offset: number, end: number) {
		const left = size - offset;
		const { data } = await read({ path, offset, length: Math.min(end - offset, left) });
		const bytes = bytesOf(data);
		if (!bytes.length) throw new Error(EMPTY_CHUNK);
		if (bytes.length > left)
			throw new Error('Android recorder returned more bytes than expected during upload');
		return new Blob([bytes]);
	}
	const upload = { file: { size, slice }, uploadUrl, arrived, partBytes, isQueued: true };
	const result = await chunkedUpload(upload, course, around).catch((failure) => {
		// What was the matter says more than the number of tries
		throw failure.cause ?? failure;
	});
	if (!result) throw new Error('Chunked native upload finished without a final success response');
	return result;
}
