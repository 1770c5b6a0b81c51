import { goto } from '$app/navigation';
import { path } from '#lib/api/path.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { keepUploadUuid, lastUpload, lastUploadUuid } from '#lib/meetings/intake/hand-over.ts';
import { fetchMediaStatus, processAgain } from '#lib/meetings/media-requests.ts';
import type { MediaProcessingStatus } from '#lib/meetings/media-status.ts';
import { poll } from '#lib/poll.ts';
import { stageOf } from './stages.ts';

const POLL_MS = 3000;
const MAX_FAILURES = 5;
const OPEN_MS = 1500;

type Surroundings = {
	fetchStatus: typeof fetchMediaStatus;
	startAgain: (key: string) => Promise<unknown>;
	open: (page: string) => unknown;
};

/** Follows the last upload until it is a meeting. */
export class UploadProgress {
	/** What is known of it */
	status = $state.raw<MediaProcessingStatus>({});
	stage = $state.raw({ ...stageOf(''), percentage: 0 });
	/** Goes on when only the way to the backend is broken */
	processing = $state(true);
	completed = $state(false);
	failed = $state(false);
	error = $state('');

	/** In a row */
	#failures = 0;
	#polling?: AbortController;
	#opening?: ReturnType<typeof setTimeout>;
	#retrying = false;
	#around: Surroundings;

	constructor(around: Partial<Surroundings> = {}) {
		this.#around = {
			fetchStatus: fetchMediaStatus,
			startAgain: (key) => processAgain(key),
			open: goto,
			...around
		};
	}

	/** Answers how to stop. */
	start = () => {
		if (lastUpload()) {
			this.stage = stageOf('');
			this.#poll();
			void this.#ask();
		} else this.#giveUp('No document information found. Please try uploading again.');
		return () => {
			this.#polling?.abort();
			clearTimeout(this.#opening);
		};
	};

	retry = async (): Promise<void> => {
		const key = lastUpload();
		if (!key || this.#retrying) return;
		this.#retrying = true;
		try {
			await this.#around.startAgain(key);
			this.stage = stageOf('processing');
			this.processing = true;
			this.completed = false;
			this.failed = false;
			this.error = '';
			if (this.#polling?.signal.aborted) this.#poll();
		} catch (error) {
			this.error =
				error instanceof ApiError
					? 'Failed to start manual processing. Try again later.'
					: 'An error occurred while trying to trigger manual processing.';
		} finally {
			this.#retrying = false;
		}
	};

	#poll() {
		const polling = (this.#polling = new AbortController());
		polling.signal.addEventListener(
			'abort',
			poll(() => this.#ask(), POLL_MS)
		);
	}

	async #ask() {
		const { signal } = this.#polling!;
		const key = lastUpload();
		if (!key) return this.#giveUp('No document ID found. Please try uploading again.');
		let status;
		try {
			status = await this.#around.fetchStatus(key, signal);
		} catch (error) {
			if (!signal.aborted && ++this.#failures >= MAX_FAILURES)
				this.#giveUp(
					error instanceof ApiError
						? error.message
						: 'Failed to communicate with the server. Please check your connection and try again.'
				);
			return;
		}
		// An earlier question may have been answered later
		if (signal.aborted) return;
		this.#failures = 0;
		this.#take(status);
	}

	#take(status: MediaProcessingStatus) {
		this.status = status;
		if (status.uuid) keepUploadUuid(status.uuid);
		if (status.status) this.stage = stageOf(status.status);
		this.completed = status.status === 'completed';
		if (this.completed) {
			this.processing = false;
			this.#polling!.abort();
			const id = status.uuid || lastUploadUuid() || status.meeting_id;
			if (id) this.#opening = setTimeout(() => this.#around.open(path`/meeting/${id}`), OPEN_MS);
		} else if (status.status === 'failed') {
			this.processing = false;
			this.#giveUp(status.error_message || 'Processing failed');
		}
	}

	#giveUp(error: string) {
		this.#polling?.abort();
		this.failed = true;
		this.error = error;
	}
}
