import { goto } from '$app/navigation';
import { path } from '#lib/api/path.ts';
import { ApiError } from '#lib/api/refusal.ts';
import { keepUploadUuid, lastUpload, lastUploadUuid } from '#lib/meetings/intake/hand-over.ts';
import { fetchMediaStatus, processAgain } from '#lib/meetings/media-requests.ts';
import type { MediaProcessingStatus } from '#lib/meetings/media-status.ts';
import { StatusWatch } from '#lib/status-watch.ts';
import { stageOf } from './stages.ts';

const POLL_MS = 3000;
const MAX_FAILURES = 5;
const OPEN_MS = 1500;

/** Another upload may have begun in the next tab */
const forgotten: MediaProcessingStatus = {
	status: 'failed',
	error_message: 'No document ID found. Please try uploading again.'
};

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

	#watch: StatusWatch<MediaProcessingStatus>;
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
		this.#watch = new StatusWatch({
			ask: async () => {
				const key = lastUpload();
				return key ? this.#around.fetchStatus(key) : forgotten;
			},
			take: (status) => this.#take(status),
			onfailure: (error) =>
				this.#giveUp(
					error instanceof ApiError
						? error.message
						: 'Failed to communicate with the server. Please check your connection and try again.'
				),
			everyMs: POLL_MS,
			mostFailures: MAX_FAILURES
		});
	}

	/** Answers how to stop. */
	start = () => {
		if (lastUpload()) {
			this.stage = stageOf('');
			this.#watch.start();
		} else this.#giveUp('No document information found. Please try uploading again.');
		return () => {
			this.#watch.end();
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
			this.#watch.start();
		} catch (error) {
			this.error =
				error instanceof ApiError
					? 'Failed to start manual processing. Try again later.'
					: 'An error occurred while trying to trigger manual processing.';
		} finally {
			this.#retrying = false;
		}
	};

	#take(status: MediaProcessingStatus) {
		this.status = status;
		if (status.uuid) keepUploadUuid(status.uuid);
		if (status.status) this.stage = stageOf(status.status);
		this.completed = status.status === 'completed';
		if (this.completed) {
			this.processing = false;
			this.#watch.stop();
			const id = status.uuid || lastUploadUuid() || status.meeting_id;
			if (id) this.#opening = setTimeout(() => this.#around.open(path`/meeting/${id}`), OPEN_MS);
		} else if (status.status === 'failed') {
			this.processing = false;
			this.#giveUp(status.error_message || 'Processing failed');
		}
	}

	#giveUp(error: string) {
		this.#watch.stop();
		this.failed = true;
		this.error = error;
	}
}
