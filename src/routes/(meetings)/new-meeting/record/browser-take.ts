import { holdReload } from '#lib/busy.ts';
import { CapturesInHand } from '#lib/capture/outbox/captures-in-hand.ts';
import { uploadMedia } from '#lib/meetings/intake/media-upload.ts';
import { MIN_BYTES } from '#lib/meetings/intake/pending-uploads.svelte.ts';
import { forgetRecording, type KeptRecording } from './kept-recordings.ts';
import type { AboutRecording, Take } from './take.ts';

/** Over all tabs: a recording under way in one is none to be found by another. */
export const recordingsInHand = new CapturesInHand();

const endings = new Map([['x-matroska', 'mkv']]);

/** Whatever the sound or picture, WebM goes by one type. */
function fileOf(pieces: Blob[], { type, startedAt }: KeptRecording): File {
	const [fullType = ''] = type.split(';');
	const format = fullType.split('/')[1] || 'webm';
	const name = `recording-${new Date(startedAt).toISOString()}.${endings.get(format) ?? format}`;
	return new File(pieces, name, { type: format === 'webm' ? 'video/webm' : fullType });
}

/** A recording that the browser made. Until it is sent it also lies on the device. */
export class BrowserTake implements Take {
	readonly recordedAt: Date;
	readonly #file: File;
	readonly #kept: KeptRecording;
	readonly #about: () => AboutRecording;
	readonly #isKept: boolean;
	readonly #releaseReload = holdReload('recording');

	constructor(pieces: Blob[], kept: KeptRecording, about: () => AboutRecording, isKept = true) {
		this.recordedAt = new Date(kept.startedAt);
		this.#file = fileOf(pieces, kept);
		this.#kept = kept;
		this.#about = about;
		this.#isKept = isKept;
	}

	get sizeBytes() {
		return this.#file.size;
	}

	get isTooShort() {
		return this.sizeBytes < MIN_BYTES || this.#kept.seconds < 1;
	}

	async send() {
		const result = await uploadMedia(this.#file, this.#about());
		this.discard();
		return result;
	}

	keepAfter = () =>
		this.#isKept ? 'The recording stays on this device, under “Record local meeting”.' : '';

	discard() {
		// In hand until then, or another tab might still find it
		const { id } = this.#kept;
		forgetRecording(id)
			.catch((error) => console.warn('A recording stays:', error))
			.finally(() => recordingsInHand.letGo(id));
		this.#releaseReload();
	}

	/** It waits for the next visit. */
	leave() {
		if (this.isTooShort) return this.discard();
		recordingsInHand.letGo(this.#kept.id);
		this.#releaseReload();
	}
}
