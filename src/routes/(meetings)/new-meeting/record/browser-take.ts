import { holdReload } from '#lib/busy.ts';
import { CapturesInHand } from '#lib/capture/outbox/captures-in-hand.ts';
import { uploadMedia } from '#lib/meetings/intake/media-upload.ts';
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
	readonly #id: string;
	readonly #about: () => AboutRecording;
	readonly #releaseReload = holdReload('recorded meeting');

	constructor(pieces: Blob[], kept: KeptRecording, about: () => AboutRecording) {
		this.recordedAt = new Date(kept.startedAt);
		this.#file = fileOf(pieces, kept);
		this.#id = kept.id;
		this.#about = about;
	}

	get sizeBytes() {
		return this.#file.size;
	}

	async send() {
		const result = await uploadMedia(this.#file, this.#about());
		this.discard();
		return result;
	}

	sendLater = () => false;

	discard() {
		// In hand until then, or another tab might still find it
		forgetRecording(this.#id)
			.catch((error) => console.warn('A recording stays:', error))
			.finally(() => recordingsInHand.letGo(this.#id));
		this.#releaseReload();
	}

	/** Without a step back it waits for the next visit. */
	leave(hasSteppedBack: boolean) {
		if (hasSteppedBack) return this.discard();
		recordingsInHand.letGo(this.#id);
		this.#releaseReload();
	}
}
