import { ConnectionError, refusalOf } from '../../api/refusal.ts';
import {
	isDone,
	resultOf,
	TAKEN,
	uploadChunk,
	type MediaUploadResult,
	type UploadProgress
} from './media-upload.ts';

const MIB = 1024 * 1024;
const LARGEST_CHUNK = 8 * MIB;
const SMALLEST_CHUNK = MIB / 2;
const MAX_TRIES = 3;
const FIRST_PAUSE_MS = 2000;

/** Refusals that say nothing about the file: the sign-in, patience, too many requests */
const passing = [401, 408, 429];

/** One file on its way. It keeps its address, its place and its pace over all tries. */
export type FileUpload = {
	file: { size: number; slice: (first: number, end: number) => Blob | Promise<Blob> };
	uploadUrl: string;
	/** Bytes that the backend has */
	arrived: number;
	/** How much goes out at once; less after a line was too slow for it */
	partBytes?: number;
	/** Whether it fails without a network, since a queue sends it again once that is back */
	isQueued?: boolean;
};

export type Course = {
	/** Ends the upload for good */
	signal: AbortSignal;
	onProgress?: (progress: UploadProgress) => void;
};

export type Surroundings = {
	send: typeof uploadChunk;
	delay: (ms: number) => Promise<unknown>;
};

const delay = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Without a network a try would only be used up. */
const untilOnline = (signal: AbortSignal) =>
	new Promise<unknown>((resolve) => {
		if (navigator.onLine !== false) return resolve(true);
		window.addEventListener('online', resolve, { once: true, signal });
		signal.addEventListener('abort', resolve, { once: true });
	});

const progressOf = ({ file: { size }, arrived, partBytes }: FileUpload): UploadProgress => ({
	uploadedBytes: arrived,
	partBytes,
	percentage: Math.round((arrived / size) * 100),
	currentChunk: Math.ceil(arrived / LARGEST_CHUNK),
	totalChunks: Math.ceil(size / LARGEST_CHUNK)
});

/**
 * Sends a file part by part, without ever holding it in memory. Each part gets several tries, smaller
 * ones after a line was too slow for it; what the backend refuses isn't sent again. Answers nothing
 * when the backend has all parts and never said that the file is complete.
 */
export async function chunkedUpload(
	upload: FileUpload,
	{ signal, onProgress }: Course,
	around: Surroundings = { send: uploadChunk, delay }
): Promise<MediaUploadResult | undefined> {
	const { file, uploadUrl } = upload;
	let failures = 0;
	/** Whether the backend may have forgotten what an earlier try brought */
	let isResumed = upload.arrived > 0;

	async function pause(cause: unknown) {
		failures++;
		console.error(`[chunkedUpload] Try ${failures} of ${MAX_TRIES} failed:`, cause);
		if (failures === MAX_TRIES)
			throw new Error(`Chunk upload failed after ${MAX_TRIES} attempts`, { cause });
		await around.delay(FIRST_PAUSE_MS * 2 ** (failures - 1));
	}

	if (isResumed) onProgress?.(progressOf(upload));
	while (upload.arrived < file.size) {
		if (upload.isQueued && navigator.onLine === false) throw new ConnectionError();
		await untilOnline(signal);
		signal.throwIfAborted();
		const first = upload.arrived;
		const { partBytes = LARGEST_CHUNK } = upload;
		const bytes = await file.slice(first, first + partBytes);
		let answer: Response;
		try {
			answer = await around.send(uploadUrl, { bytes, first, total: file.size }, signal);
		} catch (cause) {
			signal.throwIfAborted();
			upload.partBytes = Math.max(partBytes / 4, SMALLEST_CHUNK);
			onProgress?.(progressOf(upload));
			await pause(cause);
			continue;
		}
		const { status } = answer;
		if (status === TAKEN || isDone(status)) {
			upload.arrived += bytes.size;
			failures = 0;
			isResumed = false;
			onProgress?.(progressOf(upload));
			if (upload.arrived === file.size && isDone(status)) return resultOf(answer);
		} else if (status >= 400 && status < 500 && !passing.includes(status)) {
			if (!isResumed) throw refusalOf(answer, await answer.text().catch(() => ''));
			upload.arrived = 0;
			isResumed = false;
		} else await pause(new Error(`Unexpected HTTP status: ${status}`));
	}
}
