import { holdReload } from '#lib/busy.ts';
import { closeMicrophone, openMicrophone } from './microphone.ts';

export type RecorderSettings = {
	/** Seconds after which a take stops by itself */
	maxDuration: number;
	/** Seconds that a take should last; beyond them it counts as extended */
	softDuration: number;
	onRecordingComplete: (recording: Blob) => unknown;
};

const formats = ['audio/webm;codecs=opus', 'audio/webm', 'audio/ogg;codecs=opus', 'audio/mp4'];

/** Records one take at a time and hands it over as a whole. */
export class Recorder {
	recording = $state(false);
	elapsed = $state(0);
	hint = $state('');
	error = $state('');
	deviceId = $state('default');
	#settings: () => RecorderSettings;
	/** The take under way; whatever belongs to another one comes too late */
	#take?: symbol;
	#media?: MediaRecorder;
	#ticker?: ReturnType<typeof setInterval>;

	constructor(settings: () => RecorderSettings) {
		this.#settings = settings;
	}

	get extended() {
		return this.elapsed > this.#settings().softDuration;
	}

	async start() {
		if (this.recording) return;
		const take = (this.#take = Symbol('take'));
		this.recording = true;
		this.elapsed = 0;
		this.hint = '';
		this.error = '';

		const releaseReload = holdReload('recording');
		// Whoever asked for the take gets it, even when the panel belongs to somebody else by its end
		const { onRecordingComplete } = this.#settings();
		let stream: MediaStream | undefined;
		const release = () => {
			closeMicrophone(stream);
			releaseReload();
		};
		try {
			stream = await openMicrophone(this.deviceId);
			// Ended while the browser asked for permission
			if (this.#take !== take) return release();

			const mimeType = formats.find((format) => MediaRecorder.isTypeSupported(format));
			const media = new MediaRecorder(stream, { mimeType });
			const chunks: Blob[] = [];
			media.ondataavailable = ({ data }) => {
				if (data.size > 0) chunks.push(data);
			};
			media.onstop = async () => {
				closeMicrophone(stream);
				try {
					if (this.#take !== take) return;
					this.#end();
					const recording = new Blob(chunks, { type: mimeType ?? 'audio/webm' });
					await onRecordingComplete(recording);
				} finally {
					// Not before somebody has the recording
					releaseReload();
				}
			};
			media.start();
			this.#media = media;
			this.#ticker = setInterval(() => this.#tick(), 1000);
		} catch (error) {
			release();
			if (this.#take !== take) return;
			console.error('Microphone access error:', error);
			this.#end();
			this.error = 'Microphone access denied or not available.';
		}
	}

	/** Ends the take and hands over what was recorded, if anything was. */
	stop() {
		if (!this.#media) this.#end();
		else if (this.#media.state !== 'inactive') this.#media.stop();
	}

	/** Ends the take and throws it away. */
	discard() {
		const media = this.#media;
		this.#end();
		if (media && media.state !== 'inactive') media.stop();
	}

	#end() {
		clearInterval(this.#ticker);
		this.#take = undefined;
		this.#media = undefined;
		this.recording = false;
	}

	#tick() {
		const { maxDuration, softDuration } = this.#settings();
		this.elapsed++;
		const left = maxDuration - this.elapsed;
		if (left === 15) this.hint = 'Wrapping up, 15 seconds left';
		else if (left === 5) this.hint = 'Final thoughts, 5 seconds remaining';
		else if (this.elapsed === softDuration) this.hint = "Keep going. Tap stop when you're done";
		else if (this.elapsed === softDuration + 5) this.hint = '';
		if (left <= 0) this.stop();
	}
}
