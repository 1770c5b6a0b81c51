/** Asks for one device, and says in detail what came of it. */
export class CaptureTest {
	result = $state<'not tried' | 'asking…' | 'granted' | 'FAILED'>('not tried');
	detail = $state('');
	stream = $state.raw<MediaStream | null>(null);
	#wanted: MediaStreamConstraints;
	#keep: boolean;
	#turn = 0;

	/** `keep`: the stream goes on, to be looked at */
	constructor(wanted: MediaStreamConstraints, { keep = false } = {}) {
		this.#wanted = wanted;
		this.#keep = keep;
	}

	run = async () => {
		this.stop();
		const turn = this.#turn;
		this.result = 'asking…';
		this.detail = '';
		try {
			const stream = await navigator.mediaDevices.getUserMedia(this.#wanted);
			const [track] = stream.getTracks();
			if (this.#keep && turn === this.#turn) this.stream = stream;
			else stopTracks(stream);
			if (turn !== this.#turn) return;
			this.detail = `${track!.label || 'unnamed device'}: ${JSON.stringify(track!.getSettings())}`;
			this.result = 'granted';
		} catch (error) {
			if (turn !== this.#turn) return;
			this.detail = error instanceof Error ? `${error.name}: ${error.message}` : String(error);
			this.result = 'FAILED';
		}
	};

	/** Also ends a question that is still open: what it brings late is turned off. */
	stop() {
		this.#turn++;
		if (this.stream) stopTracks(this.stream);
		this.stream = null;
	}
}

const stopTracks = (stream: MediaStream) => {
	for (const track of stream.getTracks()) track.stop();
};
