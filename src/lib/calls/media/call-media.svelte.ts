import type { LocalVideoTrack, RemoteTrack, Room } from 'livekit-client';
import type { Call } from '../call.ts';
import { persistCallStats, withSample, type CallStatsSample } from './call-stats.ts';
import { isCallRelayOnly } from '../device.ts';
import { createCameraToggle, createMicToggle, MUTE_FAILED } from './device-toggle.svelte.ts';
import { during } from '../during.ts';
import { CHECKING, monitorMedia } from './media-monitor.ts';
import { MicrophoneWatch } from './microphone-watch.ts';
import { onNextTap } from './next-tap.ts';
import { publishDevice } from './publish-device.ts';
import { keepAwake } from '../../native/keep-awake.ts';
import { SCREEN_AWAKE_CALL } from '../../native/screen-awake.ts';
import { setCallAudioSpeaker, startCallAudio, stopCallAudio } from '../native/call-audio.ts';

const MIC_STOPPED = 'microphone stopped';

const microphoneCapture = {
	channelCount: 1,
	echoCancellation: true,
	noiseSuppression: true,
	autoGainControl: true
};
const cameraCapture = { resolution: { width: 640, height: 480 } };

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

/** What the call service wants to know of the room. */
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

type Livekit = typeof import('livekit-client');

type Session = {
	ended: AbortController;
	room?: Room;
	livekit?: Livekit;
	microphone?: Promise<void>;
};

/**
 * Sound and picture of a call: one room on the media server at a time. Everything that belongs to a
 * room hangs on the signal of its session, so nothing of an earlier one can reach into a later.
 */
export class CallMedia {
	connected = $state(false);
	mediaPath = $state<string | null>(null);
	stats = $state.raw<CallStatsSample[]>([]);
	videoAllowed = $state(false);
	localVideoTrack = $state.raw<LocalVideoTrack | null>(null);
	remoteVideoTrack = $state.raw<RemoteTrack | null>(null);
	remoteVideoMuted = $state(false);
	/** The browser plays nothing before the next tap */
	remoteAudioBlocked = $state(false);
	localSpeaking = $state(false);
	remoteSpeaking = $state(false);

	readonly microphone = createMicToggle((on) => this.#enableMicrophone(on));
	readonly camera = createCameraToggle((on) => this.#enableCamera(on));

	#session = $state.raw<Session | null>(null);
	#statsSince = 0;
	#events: MediaEvents;
	#load: () => Promise<Livekit>;

	constructor(events: MediaEvents, load: () => Promise<Livekit> = () => import('livekit-client')) {
		this.#events = events;
		this.#load = load;
	}

	get remoteVideoLive() {
		return !!this.remoteVideoTrack && !this.remoteVideoMuted;
	}

	/** "connected", "reconnecting" and the like, or null without a room. */
	get roomState() {
		return this.#session?.room?.state ?? null;
	}

	/** Joins the call's room, with the microphone on unless it is muted. */
	async join(
		call: Call,
		{ rejoin = false, inherit }: { rejoin?: boolean; inherit?: MicrophoneHeir } = {}
	): Promise<void> {
		void this.leave();
		const ended = new AbortController();
		const { signal } = ended;
		const session: Session = { ended };
		this.#session = session;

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

		try {
			const livekit = await during(signal, this.#load());
			session.livekit = livekit;
			const room = (session.room = createRoom(livekit));
			this.#listen(room, session);
			await during(
				signal,
				room.connect(call.ws_url!, call.token!, {
					rtcConfig: {
						...(call.ice_servers?.length && { iceServers: call.ice_servers }),
						...(isCallRelayOnly() && { iceTransportPolicy: 'relay' })
					}
				})
			);
			if (!this.microphone.muted) await this.#openMicrophone(session);
		} catch (error) {
			if (signal.aborted) throw new CallJoinCancelled();
			void this.leave();
			throw error;
		}
		this.connected = true;
		this.#monitor(session);
		keepAwake(SCREEN_AWAKE_CALL, signal);
		this.#routeSound(signal);
	}

	/** Leaves the room and lets go of every device. The microphone stays muted if it was. */
	async leave(): Promise<void> {
		const session = this.#session;
		if (!session) return;
		this.#session = null;
		session.ended.abort(new CallJoinCancelled());
		for (const element of document.querySelectorAll('[data-call-audio]')) element.remove();
		this.camera.reset();
		this.localVideoTrack = this.remoteVideoTrack = this.mediaPath = null;
		this.remoteVideoMuted = this.remoteAudioBlocked = false;
		this.connected = this.localSpeaking = this.remoteSpeaking = false;
		await session.room?.disconnect().catch(() => {});
	}

	/** To be called within a tap, which the browser waits for. */
	unblockRemoteAudio = async () => {
		const room = this.#session?.room;
		await room?.startAudio().catch(() => {});
		if (room && room === this.#session?.room) this.remoteAudioBlocked = !room.canPlaybackAudio;
	};

	#setStats(stats: CallStatsSample[]) {
		this.stats = stats;
		persistCallStats(stats);
	}

	#monitor({ room, ended: { signal } }: Session, restarted?: AbortSignal) {
		monitorMedia(room!, {
			signal: restarted ? AbortSignal.any([signal, restarted]) : signal,
			since: this.#statsSince,
			onPath: (path) => (this.mediaPath = path),
			onSample: (sample) => this.#setStats(withSample(this.stats, sample))
		});
	}

	#listen(room: Room, session: Session) {
		const { signal } = session.ended;
		const { RoomEvent, Track } = session.livekit!;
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

		// Answers end with the room: a late event of one that was left finds nobody
		const live =
			<Args extends unknown[]>(run: (...args: Args) => void) =>
			(...args: Args) => {
				if (!signal.aborted) run(...args);
			};

		room
			.on(
				RoomEvent.TrackSubscribed,
				live((track, publication) => {
					if (track.kind === Track.Kind.Video) {
						this.remoteVideoTrack = track;
						this.remoteVideoMuted = publication.isMuted;
						return;
					}
					const element = track.attach();
					element.dataset.callAudio = 'true';
					document.body.append(element);
				})
			)
			.on(RoomEvent.TrackUnsubscribed, (track) => {
				for (const element of track.detach()) element.remove();
				if (track === this.remoteVideoTrack) this.remoteVideoTrack = null;
			})
			.on(
				RoomEvent.TrackMuted,
				live(({ kind }, participant) => {
					if (kind === 'video' && !participant.isLocal) this.remoteVideoMuted = true;
				})
			)
			.on(
				RoomEvent.TrackUnmuted,
				live(({ kind }, participant) => {
					if (kind === 'video' && !participant.isLocal) this.remoteVideoMuted = false;
				})
			)
			.on(
				RoomEvent.ActiveSpeakersChanged,
				live((speakers) => {
					this.localSpeaking = speakers.some((speaker) => speaker.isLocal);
					this.remoteSpeaking = speakers.some((speaker) => !speaker.isLocal);
				})
			)
			.on(
				RoomEvent.AudioPlaybackStatusChanged,
				live(() => {
					this.remoteAudioBlocked = !room.canPlaybackAudio;
					if (!this.remoteAudioBlocked) return;
					this.#playOnNextTap(signal);
					// Some browsers allow it as soon as the microphone is on
					void this.unblockRemoteAudio();
				})
			)
			.on(RoomEvent.ParticipantDisconnected, live(this.#events.onOtherLeft))
			.on(
				RoomEvent.LocalTrackPublished,
				live(({ audioTrack }) => watch.follow(audioTrack as Parameters<typeof watch.follow>[0]))
			)
			.on(
				RoomEvent.LocalTrackUnpublished,
				live(({ source }) => {
					if (source === Track.Source.Microphone) watch.suspect('track unpublished');
				})
			)
			.on(
				RoomEvent.MediaDevicesError,
				live((error) => watch.suspect(`${error.name}: ${error.message}`))
			);

		let monitoring = new AbortController();
		room
			.on(
				RoomEvent.Reconnecting,
				live(() => (this.mediaPath = CHECKING))
			)
			.on(
				RoomEvent.Reconnected,
				live(() => {
					monitoring.abort();
					monitoring = new AbortController();
					this.#monitor(session, monitoring.signal);
				})
			)
			.on(
				RoomEvent.Disconnected,
				live((reason) => {
					// A join that fails says so itself
					if (this.connected) this.#events.onDisconnected(reason);
				})
			);
	}

	#playOnNextTap(signal: AbortSignal) {
		onNextTap(signal, async () => {
			await this.unblockRemoteAudio();
			if (this.remoteAudioBlocked && !signal.aborted) this.#playOnNextTap(signal);
		});
	}

	/** On a phone: a video call goes to the loudspeaker, an audio call to the earpiece. */
	#routeSound(signal: AbortSignal) {
		let started = false;
		const stop = $effect.root(() => {
			$effect(() => {
				const speaker = this.camera.on || this.remoteVideoLive;
				void (started ? setCallAudioSpeaker(speaker) : startCallAudio(speaker));
				started = true;
			});
		});
		signal.addEventListener('abort', () => {
			stop();
			void stopCallAudio();
		});
	}

	#current(): Session & { room: Room; livekit: Livekit } {
		const session = this.#session;
		if (!session?.room || !session.livekit) throw new Error('not in a call');
		return session as Session & { room: Room; livekit: Livekit };
	}

	async #enableMicrophone(on: boolean) {
		const session = this.#current();
		const { localParticipant } = session.room;
		const isPublished = localParticipant.audioTrackPublications.size > 0;
		if (isPublished) await during(session.ended.signal, localParticipant.setMicrophoneEnabled(on));
		else if (on) await this.#openMicrophone(session);
	}

	/** One at a time, however often it is asked for while the browser's question is open. */
	#openMicrophone(session: Session): Promise<void> {
		return (session.microphone ??= this.#publishMicrophone(session).finally(
			() => (session.microphone = undefined)
		));
	}

	async #publishMicrophone({ ended: { signal }, room, livekit }: Session) {
		const opening = livekit!.createLocalAudioTrack(microphoneCapture);
		const track = await publishDevice(room!, signal, opening);
		// Muted while it was being opened
		if (this.microphone.muted && !this.microphone.busy)
			await during(signal, track.mute()).catch(
				() => signal.aborted || this.microphone.sync(true, MUTE_FAILED)
			);
	}

	async #enableCamera(on: boolean) {
		const {
			ended: { signal },
			room,
			livekit
		} = this.#current();
		const { localParticipant } = room;
		if (!on) {
			const track = this.localVideoTrack;
			this.localVideoTrack = null;
			track?.stop();
			if (track) await during(signal, localParticipant.unpublishTrack(track));
			return;
		}
		const opening = livekit.createLocalVideoTrack(cameraCapture);
		const track = await publishDevice(room, signal, opening);
		this.localVideoTrack = track;
	}
}

function createRoom({ Room, AudioPresets }: Livekit): Room {
	return new Room({
		audioCaptureDefaults: microphoneCapture,
		videoCaptureDefaults: cameraCapture,
		publishDefaults: {
			audioPreset: AudioPresets.music,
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
}
