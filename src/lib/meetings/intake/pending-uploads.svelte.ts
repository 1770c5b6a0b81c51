import { authStore } from '../../auth/auth-state.svelte.ts';
import { local } from '../../storage.ts';
import { toastStore } from '../../ui/messages/toasts.svelte.ts';
import {
	androidRecorder,
	isNativeRecorderAvailable,
	type AndroidRecorder,
	type NativeRecording
} from './android-recorder.ts';
import type { Course } from './chunked-upload.ts';
import { uploadAsOne } from './media-upload.ts';
import { isRecordingGone, uploadNativeRecording } from './native-upload.ts';
import { isWaiting, orphanUrl, type PendingUpload } from './pending-upload.ts';

type Surroundings = {
	recorder: Pick<AndroidRecorder, 'getStatus' | 'listRecordings' | 'deleteRecording'>;
	isAvailable: () => boolean;
	upload: typeof uploadNativeRecording;
	storage: Pick<typeof local, 'getJson' | 'set'>;
	toasts: Pick<typeof toastStore, 'add' | 'remove'>;
	currentUserId: () => string | null;
	isOnline: () => boolean;
	now: () => number;
};

const QUEUE = 'pendingUploads';
const OWNERS = 'recordingOwners';

/** In place of an owner, for a file that only waits to be deleted. */
const DONE = null;

export const MIN_BYTES = 1024;

/**
 * The recordings on this phone that wait for their upload. Each belongs to the person who made it and
 * is in one hand at a time: that of the page which records it, or the queue's while it sends it.
 */
export class PendingUploads {
	#around: Surroundings;
	#inHand = new Map<string, symbol>();
	#running = false;
	/** The file that the queue is sending */
	#sending = $state<string>();

	constructor(around: Partial<Surroundings> = {}) {
		this.#around = {
			recorder: androidRecorder,
			isAvailable: isNativeRecorderAvailable,
			upload: uploadNativeRecording,
			storage: local,
			toasts: toastStore,
			currentUserId: () => authStore.userId,
			isOnline: () => navigator.onLine,
			now: Date.now,
			...around
		};
	}

	get sending() {
		return this.#sending;
	}

	/** Answers how to let go of the file, or nothing when somebody else has it in hand. */
	take(path: string): (() => void) | undefined {
		if (this.#inHand.has(path)) return;
		const claim = Symbol(path);
		this.#inHand.set(path, claim);
		return () => {
			if (this.#inHand.get(path) === claim) this.#inHand.delete(path);
		};
	}

	/** Says on the device whose a recording is, for whoever finds the file later. */
	noteOwner(path: string, userId: string | null) {
		if (userId !== null) this.#note(path, userId);
	}

	/** Undefined when nobody has noted it */
	ownerOf = (path: string) => this.#owners[path];

	has = (path: string) => !!this.#entryOf(path);

	/** Answers whether the recording is in the queue now; an entry that was there stays as it is. */
	enqueue({
		path,
		fileName,
		sizeBytes,
		mimeType,
		uploadUrl,
		userId
	}: Pick<PendingUpload, keyof NativeRecording | 'uploadUrl' | 'userId'>): boolean {
		if (this.has(path)) return true;
		this.#entries = [
			...this.#entries,
			{
				id: crypto.randomUUID(),
				path,
				fileName,
				sizeBytes,
				mimeType,
				uploadUrl,
				userId,
				addedAt: this.#around.now(),
				lastAttemptAt: null,
				attemptCount: 0,
				lastError: null
			}
		];
		console.log('[PendingUpload] Enqueued:', fileName);
		// The device's storage may be full
		return this.has(path);
	}

	/** Sends a recording from where its last try ended, be it this page's or an earlier one's. */
	upload(
		recording: Pick<PendingUpload, 'path' | 'sizeBytes' | 'uploadUrl'>,
		{ signal, onProgress }: Course
	) {
		const { path, sizeBytes } = recording;
		return this.#around.upload(this.#entryOf(path) ?? recording, {
			signal,
			onProgress: (progress) => {
				const { uploadedBytes, partBytes } = progress;
				// The last part stays open until its answer is known: it names the meeting
				if (uploadedBytes < sizeBytes) this.#change(path, { uploadedBytes, partBytes });
				onProgress?.(progress);
			}
		});
	}

	/** Forgets a recording that has arrived, or that nobody wants, and deletes its file. */
	async drop(path: string): Promise<void> {
		this.#entries = this.#entries.filter((entry) => entry.path !== path);
		this.#note(path, DONE);
		try {
			await this.#around.recorder.deleteRecording({ path });
			const { [path]: _, ...others } = this.#owners;
			this.#write(OWNERS, others);
		} catch (error) {
			console.warn('[PendingUpload] Could not delete a recording yet:', error);
		}
	}

	/** Takes in the recordings on the phone that nobody has queued; never fails. */
	async scanForOrphans(): Promise<void> {
		const { recorder, isAvailable, currentUserId, now } = this.#around;
		if (!isAvailable() || currentUserId() === null) return;
		try {
			const [{ recordings = [] }, status] = await Promise.all([
				recorder.listRecordings(),
				recorder.getStatus()
			]);
			for (const { path, fileName, sizeBytes } of recordings) {
				const owner = this.ownerOf(path);
				const isRunning = status.active && (status.path || path) === path;
				if (isRunning || this.has(path) || this.#inHand.has(path)) continue;
				if (owner === DONE) await this.drop(path);
				else if (sizeBytes >= MIN_BYTES) {
					console.log('[PendingUpload] Found orphaned recording:', fileName);
					const uploadUrl = orphanUrl(fileName, now());
					const userId = owner ?? currentUserId() ?? undefined;
					this.enqueue({ path, fileName, sizeBytes, mimeType: 'audio/mp4', uploadUrl, userId });
				}
			}
		} catch (error) {
			console.warn('[PendingUpload] Error scanning for orphans:', error);
		}
	}

	/** Sends what waits, one after the other, unless that or a recording is under way. */
	async processQueue(): Promise<void> {
		const { recorder, isAvailable, isOnline, now } = this.#around;
		const waiting = this.#entries.filter(this.#isOwn);
		if (this.#running || !isAvailable() || !isOnline() || !waiting.length) return;
		this.#running = true;
		try {
			const status = await recorder.getStatus().catch(() => null);
			if (status?.active)
				console.log('[PendingUpload] Recording active, skipping queue processing');
			if (!status || status.active) return;
			console.log(`[PendingUpload] Processing ${waiting.length} pending upload(s)`);
			for (const { id } of waiting) {
				// Much may have happened since the run began
				const entry = this.#entries.find((other) => other.id === id);
				if (!entry || !this.#isOwn(entry)) continue;
				if (isWaiting(entry, now())) {
					console.log(`[PendingUpload] Skipping ${entry.fileName} (backoff)`);
					continue;
				}
				const letGo = this.take(entry.path);
				if (letGo) await this.#send(entry).finally(letGo);
			}
		} finally {
			this.#running = false;
		}
	}

	async #send(entry: PendingUpload) {
		const { toasts } = this.#around;
		const { path, fileName } = entry;
		this.#sending = path;
		const progress = toasts.add(`Uploading saved recording: ${fileName}...`, 'info', 0);
		try {
			await uploadAsOne((signal) => this.upload(entry, { signal }));
			toasts.remove(progress);
			toasts.add('Saved recording uploaded successfully', 'success');
			await this.drop(path);
		} catch (error) {
			toasts.remove(progress);
			this.#fail(entry, (error as Error)?.message || 'Unknown error');
		} finally {
			this.#sending = undefined;
		}
	}

	#fail(entry: PendingUpload, lastError: string) {
		const { toasts, now } = this.#around;
		const { path, fileName } = entry;
		if (isRecordingGone(lastError)) {
			console.log('[PendingUpload] File no longer exists, removing from queue:', fileName);
			this.#entries = this.#entries.filter((other) => other.path !== path);
			return;
		}
		// It ended with the sign-in, which says nothing about the next try
		if (!this.#isOwn(entry)) return;
		const { uploadedBytes = 0 } = this.#entryOf(path) ?? {};
		// Whatever got further is worth another try soon
		const attemptCount = uploadedBytes > (entry.uploadedBytes ?? 0) ? 1 : entry.attemptCount + 1;
		this.#change(path, { attemptCount, lastAttemptAt: now(), lastError });
		toasts.add(`Upload failed for ${fileName}. Will retry later.`, 'error');
	}

	#note(path: string, owner: string | typeof DONE) {
		this.#write(OWNERS, { ...this.#owners, [path]: owner });
	}

	#isOwn = ({ userId }: PendingUpload) => {
		const current = this.#around.currentUserId();
		return current !== null && (userId === undefined || userId === current);
	};

	#entryOf = (path: string) => this.#entries.find((entry) => entry.path === path);

	#change(path: string, change: Partial<PendingUpload>) {
		this.#entries = this.#entries.map((entry) =>
			entry.path === path ? { ...entry, ...change } : entry
		);
	}

	/** Always read anew: the storage is the queue. */
	get #entries(): PendingUpload[] {
		const stored = this.#around.storage.getJson(QUEUE);
		return Array.isArray(stored) ? stored.filter((entry) => entry?.path) : [];
	}
	set #entries(entries: PendingUpload[]) {
		this.#write(QUEUE, entries);
	}

	get #owners(): Record<string, string | null> {
		return (this.#around.storage.getJson(OWNERS) ?? {}) as Record<string, string | null>;
	}

	#write(key: string, value: unknown) {
		this.#around.storage.set(key, JSON.stringify(value));
	}
}

export const pendingUploadStore = new PendingUploads();
