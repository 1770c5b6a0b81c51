/*
 * Runs a visit to a meeting of several people over LiveKit and holds what a page shows of it as
 * reactive state. A join loads the library and asks for the invite side by side, connects, and
 * then opens camera and microphone together. Room events change `entries` directly and otherwise
 * lead to `#sync`, which copies participants, device flags and local tracks out of the room. What
 * belongs to one attempt hangs on a `Session`, whose signal is aborted by a leave, a lost line or
 * a newer join. After `leave()` the instance refuses further joins.
 */
import type { LocalTrack, LocalVideoTrack, RemoteTrack, Room, Track } from 'livekit-client';
import { messageOf } from '../../api/refusal.ts';
import { holdReload } from '../../busy.ts';
import { createCameraToggle, createMicToggle } from '../media/device-toggle.svelte.ts';
import { during } from '../media/during.ts';
import type { LiveRoomInvite } from './live-room.ts';
import { onNextTap } from '../media/next-tap.ts';
import { publishDevice } from '../media/publish-device.ts';
import { roomListener } from '../media/room-listener.ts';

const LIVE_CAMERA_CAPTURE = { resolution: { width: 1280, height: 720 } };

export type LiveParticipant = { identity: string; name?: string; microphoneOn: boolean };

/** A picture from somebody else: their camera or their screen. */
export type LiveTrackEntry = {
	/**
	 * The publication's `trackSid`, by which the mute and unsubscribe handlers find their entry.
	 */
	key: string;
	identity: string;
	source: string;
	track: RemoteTrack;
	muted: boolean;
};

type Options = {
	requestInvite: () => Promise<LiveRoomInvite>;
	describeError?: (error: unknown) => string;
};

type Livekit = typeof import('livekit-client');
/**
 * `livekit` and `room` are filled in together once the room is built. `joined` follows when the
 * connection stands, and decides whether a disconnect ends the visit or is left to the failing
 * join.
 */
type Session = { ended: AbortController; room?: Room; livekit?: Livekit; joined?: boolean };

/** A meeting of several people, from joining to leaving. */
export class LiveRoomState {
	state = $state<'connecting' | 'reconnecting' | 'connected' | 'left' | 'error'>('connecting');
	/**
	 * Raw state reacts to assignment, not to changes inside the value, so these lists are replaced
	 * whole and not pushed to.
	 */
	participants = $state.raw<LiveParticipant[]>([]);
	entries = $state.raw<LiveTrackEntry[]>([]);
	cameraTrack = $state.raw<LocalVideoTrack | null>(null);
	screenTrack = $state.raw<LocalVideoTrack | null>(null);
	sharing = $state(false);
	shareBusy = $state(false);
	/** Why the room can't be joined */
	error = $state('');
	#notice = $state('');

	readonly microphone = createMicToggle((on) => this.#enable('microphone', on));
	readonly camera = createCameraToggle((on) => this.#enable('camera', on));

	#session: Session | null = null;
	/**
	 * Set by `leave()` and not taken back; a line that drops leaves it false, so `join` can be
	 * called again then.
	 */
	#left = false;
	#options: Options;
	#load: () => Promise<Livekit>;

	constructor(options: Options, load: () => Promise<Livekit> = () => import('livekit-client')) {
		this.#options = options;
		this.#load = load;
	}

	get notice() {
		return this.microphone.error ?? this.camera.error ?? this.#notice;
	}

	join = async (): Promise<void> => {
		// The part of `#disconnect` before its await runs at once, so the old session is gone and
		// its lists are empty before the new session is stored. The network goodbye isn't waited
		// for.
		void this.#disconnect();
		if (this.#left) return;
		const ended = new AbortController();
		const { signal } = ended;
		const session: Session = { ended };
		this.#session = session;
		this.error = this.#notice = '';
		this.microphone.reset();
		this.camera.reset();
		this.state = 'connecting';
		// An update must not throw anybody out of a meeting
		signal.addEventListener('abort', holdReload('live meeting'));

		try {
			const [livekit, invite] = await during(
				signal,
				Promise.all([this.#load(), this.#options.requestInvite()])
			);
			const room = new livekit.Room({
				videoCaptureDefaults: LIVE_CAMERA_CAPTURE,
				publishDefaults: { simulcast: false },
				singlePeerConnection: false
			});
			Object.assign(session, { livekit, room });
			// Listening starts before connecting, so that events during the connection aren't
			// missed. It needs `session.livekit`, hence the assignment first.
			this.#listen(room, session);
			const { ws_url, token, ice_servers } = invite;
			const rtcConfig = ice_servers?.length ? { iceServers: ice_servers } : undefined;
			await during(signal, room.connect(ws_url, token, { rtcConfig }));
			session.joined = true;
		} catch (error) {
			// Whoever aborted the signal, a leave or a newer join, owns `state` now, so this
			// attempt must not write an error over it.
			if (signal.aborted) return;
			void this.#disconnect();
			this.state = 'error';
			const describe = this.#options.describeError ?? describeJoinFailure;
			this.error = describe(error);
			return;
		}

		const devices = [
			['camera', 'Your camera is unavailable. You can still join with audio.'],
			['microphone', 'Your microphone is unavailable. Check browser permissions to speak.']
		] as const;
		// At once: each has to be opened and then agreed on with the media server
		const missing = await Promise.all(
			devices.map(([device, notice]) =>
				this.#enable(device, true).then(
					() => '',
					() => notice
				)
			)
		);
		// The visit may have ended while the browser was asking for a device. `state` then already
		// says so and has to stay.
		if (signal.aborted) return;
		// With both devices missing, the microphone's notice wins because it stands last. With the
		// camera alone missing the list is [camera notice, ''], and `findLast` passes over the
		// empty one.
		this.#notice = missing.findLast(Boolean) ?? '';
		this.#sync();
		// If the line began reconnecting while the devices were opened, `state` is 'reconnecting'
		// and the Reconnected handler moves it on.
		if (this.state === 'connecting') this.state = 'connected';
	};

	/** Leaves for good: a join under way ends with it. */
	async leave(): Promise<void> {
		// Set before the await, so a join called while the room is still disconnecting is refused
		// as well.
		this.#left = true;
		await this.#disconnect();
		this.state = 'left';
	}

	toggle = async (device: 'microphone' | 'camera') => {
		this.#notice = '';
		await this[device].toggle();
		this.#sync();
	};

	toggleScreenShare = async () => {
		// The session is held from here on, so an answer to the screen picker is judged by the
		// visit that asked, not by a later one.
		const session = this.#session;
		if (!session?.room || this.shareBusy) return;
		this.shareBusy = true;
		this.#notice = '';
		try {
			await this.#share(session, !this.sharing);
		} catch {
			if (!session.ended.signal.aborted)
				this.#notice = 'Screen sharing did not start. Try again and choose a screen or window.';
		}
		this.#sync();
		this.shareBusy = false;
	};

	async #share({ room, livekit, ended: { signal } }: Session, on: boolean) {
		const { localParticipant } = room!;
		if (!on) return void (await during(signal, localParticipant.setScreenShareEnabled(false)));
		// A picker answered after the visit ended still yields running tracks; the last argument
		// stops them.
		const tracks = await during(signal, localParticipant.createScreenTracks(), (late) =>
			late.forEach((track) => track.stop())
		);
		const screen = tracks.find(({ kind }) => kind === livekit!.Track.Kind.Video);
		if (screen) await publishDevice(room!, signal, Promise.resolve(screen));
	}

	/**
	 * Everything up to the await happens synchronously, which lets callers set `state` right after
	 * a `void` call without it being overwritten. Clearing `#session` first makes a second call
	 * return at once.
	 */
	async #disconnect() {
		const session = this.#session;
		if (!session) return;
		this.#session = null;
		session.ended.abort();
		// These elements were appended to the body by `#listen`, outside any component, so nothing
		// else takes them away with the page's view.
		for (const element of document.querySelectorAll('[data-live-audio]')) element.remove();
		this.entries = [];
		this.participants = [];
		this.cameraTrack = this.screenTrack = null;
		this.sharing = false;
		await session.room?.disconnect().catch(() => {});
	}

	/**
	 * A device already published is switched through the participant; one that isn't is opened and
	 * published. Turning off a device that was never published does nothing. Without a room it
	 * rejects.
	 */
	async #enable(device: 'microphone' | 'camera', on: boolean): Promise<void> {
		const { room, livekit, ended } = this.#session ?? {};
		if (!room || !livekit || !ended) throw new Error('not in a meeting');
		const { signal } = ended;
		const { localParticipant } = room;
		const isCamera = device === 'camera';
		const source = isCamera ? livekit.Track.Source.Camera : livekit.Track.Source.Microphone;
		if (localParticipant.getTrackPublication(source)) {
			const change = isCamera
				? localParticipant.setCameraEnabled(on)
				: localParticipant.setMicrophoneEnabled(on);
			// Allowed after the meeting: the device must not stay on
			await during(signal, change, (late) => late?.track?.stop());
		} else if (on) {
			const opening: Promise<LocalTrack> = isCamera
				? livekit.createLocalVideoTrack(LIVE_CAMERA_CAPTURE)
				: livekit.createLocalAudioTrack();
			await publishDevice(room, signal, opening);
		}
	}

	/** Takes over what the room says of everybody. */
	#sync = () => {
		const room = this.#session?.room;
		if (!room) return;
		const { localParticipant, remoteParticipants } = room;
		const { Source } = this.#session!.livekit!.Track;
		this.participants = [...remoteParticipants.values()].map((participant) => ({
			identity: participant.identity,
			name: participant.name,
			microphoneOn: participant.isMicrophoneEnabled
		}));
		// A toggle in the middle of a change keeps its own state; an event arriving meanwhile
		// would otherwise set it back to the old value.
		if (!this.microphone.busy) this.microphone.sync(localParticipant.isMicrophoneEnabled);
		if (!this.camera.busy) this.camera.sync(localParticipant.isCameraEnabled);
		this.sharing = localParticipant.isScreenShareEnabled;
		const trackOf = (source: Track.Source) =>
			localParticipant.getTrackPublication(source)?.videoTrack as LocalVideoTrack | undefined;
		this.cameraTrack = trackOf(Source.Camera) ?? null;
		this.screenTrack = trackOf(Source.ScreenShare) ?? null;
	};

	#listen(room: Room, session: Session) {
		const { signal } = session.ended;
		const { RoomEvent, Track } = session.livekit!;
		const on = roomListener(room, signal);

		on(RoomEvent.ParticipantConnected, this.#sync);
		on(RoomEvent.ParticipantNameChanged, this.#sync);
		on(RoomEvent.LocalTrackPublished, this.#sync);
		on(RoomEvent.LocalTrackUnpublished, this.#sync);
		on(RoomEvent.ParticipantDisconnected, ({ identity }) => {
			this.entries = this.entries.filter((entry) => entry.identity !== identity);
			this.#sync();
		});

		// Makes the handler for either direction. The matching entry is copied, not altered, and a
		// sid without an entry, such as that of a sound track, leaves the entries as they are.
		const setMuted =
			(muted: boolean) =>
			({ trackSid }: { trackSid: string }) => {
				this.entries = this.entries.map((entry) =>
					entry.key === trackSid ? { ...entry, muted } : entry
				);
				this.#sync();
			};
		on(RoomEvent.TrackMuted, setMuted(true));
		on(RoomEvent.TrackUnmuted, setMuted(false));
		on(RoomEvent.TrackSubscribed, (track, publication, { identity }) => {
			// Sound needs no place on the page: it plays from an element in the body and doesn't
			// enter `entries`, which therefore holds pictures.
			if (track.kind === Track.Kind.Audio) {
				const element = track.attach();
				element.dataset.liveAudio = identity;
				document.body.append(element);
				return;
			}
			const { source, trackSid: key, isMuted: muted } = publication;
			this.entries = [...this.entries, { key, identity, source, track, muted }];
		});
		// Also after the room was left
		room.on(RoomEvent.TrackUnsubscribed, (track, { trackSid }) => {
			for (const element of track.detach()) element.remove();
			this.entries = this.entries.filter((entry) => entry.key !== trackSid);
		});
		on(RoomEvent.AudioPlaybackStatusChanged, () => {
			// Browsers may refuse to play sound before the user has acted, so playback is tried
			// again from a tap.
			if (!room.canPlaybackAudio) onNextTap(signal, () => void room.startAudio().catch(() => {}));
		});

		on(RoomEvent.Reconnecting, () => (this.state = 'reconnecting'));
		on(RoomEvent.Reconnected, () => {
			this.state = 'connected';
			this.#sync();
		});
		on(RoomEvent.Disconnected, () => {
			// A join that fails says so itself
			if (!session.joined) return;
			// The abort also ends a join still waiting for its devices: it returns at its aborted
			// check and leaves 'left' standing.
			void this.#disconnect();
			this.state = 'left';
		});
	}
}

const describeJoinFailure = (error: unknown) =>
	messageOf(error, 'Could not connect to the meeting room.');
