import { messageOf } from '#lib/api/refusal.ts';
import type { NativeRecording } from '#lib/meetings/intake/android-recorder.ts';
import { chunkedUploadUrl, type UploadProgress } from '#lib/meetings/intake/media-upload.ts';
import { isRecordingGone } from '#lib/meetings/intake/native-upload.ts';
import { MIN_BYTES, pendingUploadStore } from '#lib/meetings/intake/pending-uploads.svelte.ts';
import type { AboutRecording, Take } from './take.ts';

/** A recording that lies on the phone, and can be left to the queue there. */
export class NativeTake implements Take {
	readonly recordedAt = new Date();
	readonly #recording: NativeRecording;
	readonly #userId: string | undefined;
	readonly #about: () => AboutRecording;
	readonly #queue;
	/** While the file is in this page's hand */
	#letGo?: () => void;
	#uploadUrl?: string;

	constructor(
		recording: NativeRecording,
		userId: string | undefined,
		about: () => AboutRecording,
		queue = pendingUploadStore
	) {
		this.#recording = recording;
		this.#userId = userId;
		this.#about = about;
		this.#queue = queue;
		this.#letGo = queue.take(recording.path);
	}

	get sizeBytes() {
		return this.#recording.sizeBytes;
	}

	get isTooShort() {
		return this.sizeBytes < MIN_BYTES;
	}

	/** Whether the queue is sending it. */
	get isGone() {
		return this.#queue.sending === this.#recording.path;
	}

	async send(signal: AbortSignal, onProgress: (progress: UploadProgress) => void) {
		const recording = this.#recording;
		this.#letGo ??= this.#queue.take(recording.path);
		// Should the app be closed in the middle, its next start goes on with the same address
		this.#enqueue();
		const unsent = { ...recording, uploadUrl: this.#url() };
		const result = await this.#queue.upload(unsent, { signal, onProgress });
		void this.#queue.drop(recording.path).finally(() => this.#release());
		return result;
	}

	keepAfter(failure?: unknown): string {
		const isKept = !isRecordingGone(messageOf(failure, '')) && this.#enqueue();
		this.#release();
		return isKept
			? 'Recording saved. It will upload automatically when connection is restored.'
			: '';
	}

	discard() {
		// What the queue has is the queue's
		if (!this.#queue.has(this.#recording.path)) void this.#queue.drop(this.#recording.path);
		this.#release();
	}

	leave() {
		if (!this.isTooShort) this.keepAfter();
		else this.#release();
		void this.#queue.processQueue();
	}

	#enqueue() {
		const uploadUrl = this.#url();
		return this.#queue.enqueue({ ...this.#recording, uploadUrl, userId: this.#userId });
	}

	/** The same for each try: when only an answer got lost, the backend has the recording already. */
	#url() {
		const { fileName } = this.#recording;
		return (this.#uploadUrl ??= chunkedUploadUrl(`${Date.now()}_${fileName}`, this.#about()));
	}

	#release() {
		this.#letGo?.();
		this.#letGo = undefined;
	}
}
