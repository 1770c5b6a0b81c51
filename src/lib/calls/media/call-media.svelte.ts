import type { LocalVideoTrack } from 'livekit-client';
import type { Call } from '../call.ts';
import { keepAwake } from '../../native/keep-awake.ts';
import { SCREEN_AWAKE_CALL } from '../../native/screen-awake.ts';
import { setCallAudioSpeaker, startCallAudio, stopCallAudio } from '../native/call-audio.ts';
import { CallRoom, type Livekit } from './call-room.ts';
import { persistCallStats, withSample, type CallStatsSample } from './call-stats.ts';
import { createCameraToggle, createMicToggle } from './device-toggle.svelte.ts';
import { during } from './during.ts';
import { CHECKING, monitorMedia } from './media-monitor.ts';
import { MicrophoneWatch } from './microphone-watch.ts';
import { RemoteMedia } from './remote-media.svelte.ts';

const MIC_STOPPED = 'microphone stopped';

/** A join that a hang-up or a newer join has overtaken. */
export class CallJoinCancelled extends Error {
	name = 'CallJoinCancelled';
	constructor() {
		super('Call join cancelled');
	}
}

/** Whose word counts for the microphone when a call is taken up again */
export type MicrophoneHeir = 'handoff' | 'reconnect';

/** The microphone's state in a call that goes on: `held` is this page's, `reported` the backend's. */
export function inheritMuted(
	heir: MicrophoneHeir,
	held: boolean,
	reported: boolean | null | undefined
): boolean {
	if (typeof reported !== 'boolean') return held;
	return heir === 'handoff' ? reported : held || reported;
}

/** What the call's connection wants to know of the room. */
export type MediaEvents = {
	/** A room is about to be joined; `signal` ends with it */
	onRoom: (signal: AbortSignal) => void;
	/** The other side went away */
	onOtherLeft: () => void;
	/** The room ended although nobody here left it; `reason` is the media server's */
	onDisconnected: (reason: number | undefined) => void;
	onMicrophoneStopped: () => void;
	onMicrophoneRestarted: () => void;
};

/**
 * Sound and picture of a call: one room on the media server at a time. Everything that belongs to a
 * room hangs on the signal that ends with it, so nothing of an earlier one can reach into a later.
 */
export class CallMedia {
	connected = $state(false);
	mediaPath = $state<string | null>(null);
	stats = $state.raw<CallStatsSample[]>([]);
	videoAllowed = $state(false);
	localVideoTrack = $state.raw<LocalVideoTrack | null>(null);
	localSpeaking = $state(false);
	/** Begins anew with each room */
	remote = $state.raw(new RemoteMedia());

	readonly microphone = createMicToggle(async (on) => this.#joined().enableMicrophone(on));
	readonly camera = createCameraToggle((on) => this.#enableCamera(on));

	/** Aborted when the room is left, or given up while it is being joined */
	#ended: AbortController | null = null;
	#room: CallRoom | null = null;
	#statsSince = 0;
	#events: MediaEvents;
	#load: () => Promise<Livekit>;

	constructor(events: MediaEvents, load: () => Promise<Livekit> = () => import('livekit-client')) {
		this.#events = events;
		this.#load = load;
	}

	/** "connected", "reconnecting" and the like, or null without a room. */
	get roomState() {
		return this.#room?.room.state ?? null;
	}

	/** Joins the call's room, with the microphone on unless it is muted. */
	async join(
		call: Call,
		{ rejoin = false, inherit }: { rejoin?: boolean; inherit?: MicrophoneHeir } = {}
	): Promise<void> {
		void this.leave();
		const { signal } = (this.#ended = new AbortController());

		if (!rejoin) {
			this.microphone.reset();
			this.#statsSince = 0;
			this.#setStats([]);
		}
		// A call that was taken up after a reload has none yet
		this.#statsSince ||= Date.now();
		if (inherit)
			this.microphone.sync(!inheritMuted(inherit, this.microphone.muted, call.self_muted));
		this.videoAllowed = call.video_allowed === true;
		this.#events.onRoom(signal);

		let room: CallRoom;
		try {
			const livekit = await during(signal, this.#load());
			room = this.#room = new CallRoom(livekit, signal, this.microphone);
			this.remote.follow(room);
			this.#follow(room);
			await room.connect(call);
		} catch (error) {
			if (signal.aborted) throw new CallJoinCancelled();
			void this.leave();
			throw error;
		}
		this.connected = true;
		this.#monitor(room, signal);
		keepAwake(SCREEN_AWAKE_CALL, signal);
		this.#routeSound(signal);
	}

	/** Leaves the room and lets go of every device. The microphone stays muted if it was. */
	async leave(): Promise<void> {
		if (!this.#ended) return;
		const room = this.#room;
		this.#ended.abort(new CallJoinCancelled());
		this.#ended = this.#room = null;
		for (const element of document.querySelectorAll('[data-call-audio]')) element.remove();
		this.camera.reset();
		this.localVideoTrack = this.mediaPath = null;
		this.connected = this.localSpeaking = false;
		this.remote = new RemoteMedia();
		await room?.room.disconnect().catch(() => {});
	}

	#setStats(stats: CallStatsSample[]) {
		this.stats = stats;
		persistCallStats(stats);
	}

	#monitor({ room }: CallRoom, signal: AbortSignal) {
		monitorMedia(room, {
			signal,
			since: this.#statsSince,
			onPath: (path) => (this.mediaPath = path),
			onSample: (sample) => this.#setStats(withSample(this.stats, sample))
		});
	}

	#follow(callRoom: CallRoom) {
		const { room, on, signal } = callRoom;
		const { RoomEvent, Track } = callRoom.livekit;
		const watch = new MicrophoneWatch({
			signal,
			isUp: () => this.connected && String(room.state) === 'connected',
			onMuted: (muted) => this.microphone.sync(!muted),
			onStopped: () => {
				if (!this.mediaPath?.includes(MIC_STOPPED))
					this.mediaPath = [this.mediaPath, MIC_STOPPED].filter(Boolean).join(': ');
				this.#events.onMicrophoneStopped();
			},
			onRestarted: () => {
				this.mediaPath = this.mediaPath?.replace(/(: )?microphone stopped/, '').trim() || null;
				this.#events.onMicrophoneRestarted();
			}
		});

		on(RoomEvent.LocalTrackPublished, ({ audioTrack }) =>
			watch.follow(audioTrack as Parameters<typeof watch.follow>[0])
		);
		on(RoomEvent.LocalTrackUnpublished, ({ source }) => {
			if (source === Track.Source.Microphone) watch.suspect('track unpublished');
		});
		on(RoomEvent.MediaDevicesError, ({ name, message }) => watch.suspect(`${name}: ${message}`));

		on(RoomEvent.ActiveSpeakersChanged, (speakers) => {
			this.localSpeaking = speakers.some((speaker) => speaker.isLocal);
			this.remote.speaking = speakers.some((speaker) => !speaker.isLocal);
		});
		on(RoomEvent.ParticipantDisconnected, this.#events.onOtherLeft);

		let monitoring = new AbortController();
		on(RoomEvent.Reconnecting, () => (this.mediaPath = CHECKING));
		on(RoomEvent.Reconnected, () => {
			monitoring.abort();
			monitoring = new AbortController();
			this.#monitor(callRoom, AbortSignal.any([signal, monitoring.signal]));
		});
		on(RoomEvent.Disconnected, (reason) => {
			// A join that fails says so itself
			if (this.connected) this.#events.onDisconnected(reason);
		});
	}

	/** On a phone: a video call goes to the loudspeaker, an audio call to the earpiece. */
	#routeSound(signal: AbortSignal) {
		let started = false;
		const stop = $effect.root(() => {
			$effect(() => {
				const speaker = this.camera.on || this.remote.videoLive;
				void (started ? setCallAudioSpeaker(speaker) : startCallAudio(speaker));
				started = true;
			});
		});
		signal.addEventListener('abort', () => {
			stop();
			void stopCallAudio();
		});
	}

	#joined(): CallRoom {
		if (!this.#room) throw new Error('not in a call');
		return this.#room;
	}

	async #enableCamera(on: boolean) {
		const room = this.#joined();
		if (on) {
			this.localVideoTrack = await room.openCamera();
			return;
		}
		const track = this.localVideoTrack;
		this.localVideoTrack = null;
		if (track) await room.closeCamera(track);
	}
}
