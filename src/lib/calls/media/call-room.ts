import type { LocalVideoTrack, Room } from 'livekit-client';
import type { Call } from '../call.ts';
import { isCallRelayOnly } from '../device.ts';
import { MUTE_FAILED, type MicToggle } from './device-toggle.svelte.ts';
import { during } from './during.ts';
import { publishDevice } from './publish-device.ts';
import { roomListener } from './room-listener.ts';

export type Livekit = typeof import('livekit-client');

const microphoneCapture = {
	channelCount: 1,
	echoCancellation: true,
	noiseSuppression: true,
	autoGainControl: true
};
const cameraCapture = { resolution: { width: 640, height: 480 } };

/** One room on the media server, with this side's microphone and camera in it. */
export class CallRoom {
	readonly room: Room;
	readonly on: ReturnType<typeof roomListener>;
	readonly livekit: Livekit;
	/** Ends with the room */
	readonly signal: AbortSignal;
	#microphone: MicToggle;
	#opening: Promise<void> | undefined;

	constructor(livekit: Livekit, signal: AbortSignal, microphone: MicToggle) {
		this.livekit = livekit;
		this.signal = signal;
		this.#microphone = microphone;
		this.room = new livekit.Room({
			audioCaptureDefaults: microphoneCapture,
			videoCaptureDefaults: cameraCapture,
			publishDefaults: {
				audioPreset: livekit.AudioPresets.music,
				dtx: false,
				red: true,
				videoCodec: 'h264',
				simulcast: false
			},
			// The media server speaks with two connections; trying one first would only fail
			singlePeerConnection: false,
			// The page decides what becomes of a call when it goes: a reload takes it up again
			disconnectOnPageLeave: false
		});
		this.on = roomListener(this.room, signal);
	}

	/** Comes with the microphone on unless it is muted. */
	async connect({ ws_url, token, ice_servers }: Call) {
		const rtcConfig: RTCConfiguration = {
			...(ice_servers?.length && { iceServers: ice_servers }),
			...(isCallRelayOnly() && { iceTransportPolicy: 'relay' })
		};
		await during(this.signal, this.room.connect(ws_url!, token!, { rtcConfig }));
		if (!this.#microphone.muted) await this.#openMicrophone();
	}

	async enableMicrophone(on: boolean) {
		const { localParticipant } = this.room;
		const isPublished = localParticipant.audioTrackPublications.size > 0;
		if (isPublished) await during(this.signal, localParticipant.setMicrophoneEnabled(on));
		else if (on) await this.#openMicrophone();
	}

	/** One at a time, however often it is asked for while the browser's question is open. */
	#openMicrophone(): Promise<void> {
		return (this.#opening ??= this.#publishMicrophone().finally(() => (this.#opening = undefined)));
	}

	async #publishMicrophone() {
		const { signal } = this;
		const opening = this.livekit.createLocalAudioTrack(microphoneCapture);
		const track = await publishDevice(this.room, signal, opening);
		// Muted while it was being opened
		if (this.#microphone.muted && !this.#microphone.busy)
			await during(signal, track.mute()).catch(
				() => signal.aborted || this.#microphone.sync(true, MUTE_FAILED)
			);
	}

	openCamera(): Promise<LocalVideoTrack> {
		const opening = this.livekit.createLocalVideoTrack(cameraCapture);
		return publishDevice(this.room, this.signal, opening);
	}

	async closeCamera(track: LocalVideoTrack) {
		track.stop();
		await during(this.signal, this.room.localParticipant.unpublishTrack(track));
	}
}
