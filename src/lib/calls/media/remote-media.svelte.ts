import type { RemoteTrack, Room } from 'livekit-client';
import type { CallRoom } from './call-room.ts';
import { onNextTap } from './next-tap.ts';

/** What comes from the other side of a call. */
export class RemoteMedia {
	videoTrack = $state.raw<RemoteTrack | null>(null);
	speaking = $state(false);
	/** The browser plays nothing before the next tap */
	audioBlocked = $state(false);
	#videoMuted = $state(false);
	#room: Room | undefined;

	get videoLive() {
		return !!this.videoTrack && !this.#videoMuted;
	}

	follow({ room, on, signal, livekit: { RoomEvent, Track } }: CallRoom) {
		this.#room = room;
		on(RoomEvent.TrackSubscribed, (track, publication) => {
			if (track.kind === Track.Kind.Video) {
				this.videoTrack = track;
				this.#videoMuted = publication.isMuted;
				return;
			}
			const element = track.attach();
			element.dataset.callAudio = 'true';
			document.body.append(element);
		});
		// Also after the room was left
		room.on(RoomEvent.TrackUnsubscribed, (track) => {
			for (const element of track.detach()) element.remove();
			if (track === this.videoTrack) this.videoTrack = null;
		});
		on(RoomEvent.TrackMuted, ({ kind }, participant) => {
			if (kind === 'video' && !participant.isLocal) this.#videoMuted = true;
		});
		on(RoomEvent.TrackUnmuted, ({ kind }, participant) => {
			if (kind === 'video' && !participant.isLocal) this.#videoMuted = false;
		});
		on(RoomEvent.AudioPlaybackStatusChanged, () => {
			this.audioBlocked = !room.canPlaybackAudio;
			if (!this.audioBlocked) return;
			this.#playOnNextTap(signal);
			// Some browsers allow it as soon as the microphone is on
			void this.unblockAudio();
		});
	}

	/** To be called within a tap, which the browser waits for. */
	unblockAudio = async () => {
		await this.#room?.startAudio().catch(() => {});
		if (this.#room) this.audioBlocked = !this.#room.canPlaybackAudio;
	};

	#playOnNextTap(signal: AbortSignal) {
		onNextTap(signal, async () => {
			await this.unblockAudio();
			if (this.audioBlocked) this.#playOnNextTap(signal);
		});
	}
}
