import { messageOf } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { holdReload } from '#lib/busy.ts';
import { closeMicrophone, openMicrophone } from '#lib/capture/recorder/microphone.ts';
import { recordingsInHand } from './browser-take.ts';
import { keepPageAlive } from './keep-page-alive.ts';
import { keepPiece, keptRecordingsOf, piecesOf, type KeptRecording } from './kept-recordings.ts';
import { Stopwatch } from './stopwatch.svelte.ts';

/** At most so much is lost with a page that goes without a word */
const PIECE_MS = 5000;

/** Until somebody has given a permission, browsers name no device. */
const UNNAMED = 'default';

const reasons: Record<string, string> = {
	NotAllowedError:
		'Microphone/camera access was blocked. Allow access in your browser and try again.',
	NotReadableError:
		'The microphone/camera is busy in another app or tab. Close other recordings and try again.'
};

const openCamera = (id: string) =>
	navigator.mediaDevices.getUserMedia({
		video: id === UNNAMED ? true : { deviceId: { exact: id } }
	});

type Device = { id: string; label: string };

/** Records microphone, camera and screen with what the browser has. */
export class BrowserRecorder {
	/** Each with the chosen device; a chosen screen is "screen" */
	readonly voice = $state({ isOn: false, id: '' });
	readonly camera = $state({ isOn: false, id: '' });
	readonly screen = $state({ isOn: false, id: '' });
	microphones = $state.raw<Device[]>([]);
	cameras = $state.raw<Device[]>([]);

	recording = $state(false);
	/** While the browser asks for permission */
	asking = $state(false);
	error = $state('');
	/** Whether the device has stored every piece of the latest recording */
	isKept = $state(true);
	readonly clock = new Stopwatch();

	readonly #hasCamera = $derived(this.camera.isOn && !!this.camera.id);
	readonly #hasScreen = $derived(this.screen.isOn && !!this.screen.id);
	readonly canStart = $derived(this.voice.isOn || this.#hasCamera || this.#hasScreen);

	#hasLeft = false;
	#media?: MediaRecorder;
	#onrecorded;

	constructor(onrecorded: (pieces: Blob[], recording: KeptRecording) => void) {
		this.#onrecorded = onrecorded;
	}

	async findDevices(): Promise<void> {
		try {
			const devices = await navigator.mediaDevices.enumerateDevices();
			const listOf = (kind: MediaDeviceKind, name: string) =>
				devices
					.filter((device) => device.kind === kind)
					.map(({ deviceId, label }, i) => ({
						id: deviceId || UNNAMED,
						label: label || `${name} ${i + 1}`
					}));
			this.microphones = listOf('audioinput', 'Microphone');
			this.cameras = listOf('videoinput', 'Camera');
		} catch (error) {
			console.warn('The devices are unknown:', error);
		}
		if (this.microphones.length === 1) this.voice.id ||= this.microphones[0]!.id;
	}

	/** Takes up what a page that went in the middle has left. */
	async restore(): Promise<void> {
		const { userId } = authStore;
		if (!userId) return;
		for (const kept of await keptRecordingsOf(userId)) {
			if (!(await recordingsInHand.take(kept.id))) continue;
			const pieces = await piecesOf(kept.id);
			if (this.#hasLeft || this.asking || this.recording) return recordingsInHand.letGo(kept.id);
			this.clock.stop(kept.seconds);
			return this.#onrecorded(pieces, kept);
		}
	}

	async start(): Promise<void> {
		if (this.asking || this.recording) return;
		this.asking = true;
		this.error = '';
		const streams: MediaStream[] = [];
		const releaseReload = holdReload('recording');
		const end = new AbortController();
		end.signal.addEventListener('abort', () => {
			streams.forEach(closeMicrophone);
			releaseReload();
		});
		try {
			// The screen first: only soon after a press may it be asked for, and of several pictures
			// the browser records the first
			if (this.#hasScreen)
				streams.push(await navigator.mediaDevices.getDisplayMedia({ video: true }));
			await this.findDevices();
			if (this.voice.isOn) {
				this.voice.id ||= this.microphones[0]?.id ?? '';
				streams.push(await openMicrophone(this.voice.id || UNNAMED));
			}
			if (this.#hasCamera) streams.push(await openCamera(this.camera.id));
			const id = crypto.randomUUID();
			await recordingsInHand.take(id);
			if (this.#hasLeft) {
				recordingsInHand.letGo(id);
				return end.abort();
			}
			this.#record(id, streams, end);
		} catch (error) {
			end.abort();
			console.error('Failed to start recording:', error);
			this.error =
				reasons[(error as Error).name] ??
				messageOf(
					error,
					'Could not start recording. Check microphone/camera permissions and try again.'
				);
		} finally {
			this.asking = false;
		}
	}

	stop() {
		if (this.#media?.state !== 'inactive') this.#media?.stop();
	}

	/** The next visit finds the recording. */
	leave() {
		this.#hasLeft = true;
		this.stop();
	}

	#record(id: string, streams: MediaStream[], end: AbortController) {
		const media = new MediaRecorder(new MediaStream(streams.flatMap((one) => one.getTracks())));
		const kept: KeptRecording = {
			id,
			userId: authStore.userId ?? '',
			type: '',
			seconds: 0,
			startedAt: Date.now()
		};
		const pieces: Blob[] = [];

		media.ondataavailable = ({ data }) => {
			if (!data.size) return;
			pieces.push(data);
			kept.type = media.mimeType || data.type;
			kept.seconds = this.clock.seconds;
			keepPiece(kept, data).catch((error) => {
				console.warn('A piece is in memory only:', error);
				this.isKept = false;
			});
		};
		// However it ends: by the button, or by the browser's own "Stop sharing"
		media.onstop = () => {
			this.clock.stop();
			this.recording = false;
			if (this.#hasLeft) recordingsInHand.letGo(kept.id);
			else this.#onrecorded(pieces, kept);
			end.abort();
		};
		this.isKept = true;
		media.start(PIECE_MS);
		this.#media = media;
		this.recording = true;
		this.clock.start();
		keepPageAlive(() => this.clock.seconds, end.signal);
	}
}
