import type { NativeRecording } from './android-recorder.ts';
import { chunkedUploadUrl } from './media-upload.ts';
import type { RecordingUpload } from './native-upload.ts';

/** A recording on this phone that still has to reach the backend. */
export type PendingUpload = NativeRecording & {
	id: string;
	/** Fixed for good, so that the backend takes it once however often it is sent */
	uploadUrl: string;
	/** Whose it is; entries of older versions belong to whoever is signed in */
	userId?: string;
	addedAt: number;
	lastAttemptAt: number | null;
	/** Failed ones */
	attemptCount: number;
	lastError: string | null;
} & Pick<RecordingUpload, 'uploadedBytes' | 'partBytes'>;

const FIRST_WAIT_MS = 30_000;
const LONGEST_WAIT_MS = 15 * 60_000;

/** The first failure may have been a moment without network. */
export function isWaiting({ attemptCount, lastAttemptAt }: PendingUpload, now: number): boolean {
	if (lastAttemptAt === null || attemptCount < 2) return false;
	const since = now - lastAttemptAt;
	const wait = Math.min(FIRST_WAIT_MS * 2 ** (attemptCount - 1), LONGEST_WAIT_MS);
	// Negative when the device's clock was set back meanwhile
	return since >= 0 && since < wait;
}

export function orphanUrl(fileName: string, now: number) {
	const [, time] = /recording-(\d+)\.m4a$/.exec(fileName) ?? [];
	const date =
		time &&
		new Date(Number(time)).toLocaleDateString('en-US', {
			month: 'short',
			day: 'numeric',
			year: 'numeric'
		});
	return chunkedUploadUrl(`${now}_${fileName}`, {
		title: date ? `Recovered Recording ${date}` : 'Recovered Recording',
		description: 'Automatically recovered offline recording',
		language: 'en',
		meeting_type: 'private'
	});
}
