import { TrackType } from '@livekit/protocol';
import { MediaStream, MediaStreamTrack, type RTCIceCandidate, type RtpPacket } from 'werift';
import { describe, newConnection } from './connection.ts';
import type { Track } from './track.ts';

type Send = {
	offer: (sdp: string, id: number) => void;
	candidate: (candidate: RTCIceCandidate | undefined) => void;
};

/** The half of somebody's line on which they get what the others publish. */
export class Subscriber {
	readonly connection = newConnection();
	/** The copies of others' tracks that go down this line, by track sid */
	readonly #copies = new Map<string, MediaStreamTrack>();
	readonly #send: Send;
	#closed = false;
	#offering = false;
	#offerAgain = false;
	#offers = 0;

	constructor(send: Send) {
		this.#send = send;
		this.connection.onIceCandidate.subscribe(send.candidate);
	}

	/** Begins to receive somebody's track, once it is known what it carries. */
	take(publisherSid: string, track: Track) {
		const { codec, info } = track;
		if (!codec || this.#copies.has(info.sid)) return;
		const kind = info.type === TrackType.AUDIO ? 'audio' : 'video';
		const copy = new MediaStreamTrack({ kind, id: info.sid });
		const stream = new MediaStream({ id: `${publisherSid}|${info.sid}` });
		const transceiver = this.connection.addTransceiver(copy, {
			direction: 'sendonly',
			streams: [stream]
		});
		const wanted = codec.mimeType.toLowerCase();
		// From the connection's own list, which has the payload types
		transceiver.codecs = this.connection.config.codecs[kind]!.filter(
			({ mimeType }) => mimeType.toLowerCase() === wanted
		);
		if (kind === 'video') {
			transceiver.sender.onPictureLossIndication.subscribe(() => track.askForPicture?.());
			transceiver.sender.onReady.subscribe(() => track.askForPicture?.());
		}
		this.#copies.set(info.sid, copy);
		void this.#offer();
	}

	forward(trackSid: string, packet: RtpPacket) {
		const copy = this.#copies.get(trackSid);
		if (!copy) return;
		const forwarded = packet.clone();
		// The sender's own would name a place in another connection, and the sound would be lost
		forwarded.header.extensions = [];
		copy.writeRtp(forwarded);
	}

	/**
	 * The client learns from the room's news that the track is gone. Its place in the connection stays
	 * open and silent: taken back, the browser would refuse or not hear what comes next.
	 */
	drop(trackSid: string) {
		this.#copies.delete(trackSid);
	}

	/** One offer at a time; what changes meanwhile goes into the next. */
	async #offer() {
		if (this.#closed) return;
		if (this.#offering) {
			this.#offerAgain = true;
			return;
		}
		this.#offering = true;
		this.#offerAgain = false;
		try {
			const sdp = await describe(this.connection, await this.connection.createOffer());
			this.#send.offer(sdp, ++this.#offers);
		} catch (error) {
			this.#offering = false;
			// Somebody who leaves in the middle has closed the connection
			if (!this.#closed) console.error('[media]', error);
		}
	}

	async answered(sdp: string) {
		await this.connection.setRemoteDescription({ type: 'answer', sdp });
		this.#offering = false;
		if (this.#offerAgain) await this.#offer();
	}

	close() {
		this.#closed = true;
		void this.connection.close();
	}
}
