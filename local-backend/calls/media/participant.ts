import { randomBytes } from 'node:crypto';
import {
	DisconnectReason,
	ParticipantInfo,
	ParticipantInfo_State,
	Pong,
	SessionDescription,
	SignalRequest,
	SignalResponse,
	SignalTarget,
	TrackInfo,
	TrackPublishedResponse,
	TrackType,
	TrickleRequest,
	type AddTrackRequest
} from '@livekit/protocol';
import { type MediaStreamTrack, type RTCIceCandidate, type RTCRtpTransceiver } from 'werift';
import type { WebSocket } from 'ws';
import { describe, newConnection } from './connection.ts';
import type { MediaRoom } from './room.ts';
import { hasSeveralSizes, inOneSize, offeredTracks, preferCodecs } from './sdp.ts';
import { Subscriber } from './subscriber.ts';
import type { Track } from './track.ts';

export const newId = (prefix: string) => `${prefix}_${randomBytes(6).toString('hex')}`;

/** Whom a token lets into which room. */
export type Admission = { room: string; identity: string; name: string };

type Response = SignalResponse['message'];
type Kind = NonNullable<Response['case']>;

/** How loud somebody must be to count as speaking, in dB below the loudest possible sound */
const SPEAKING_DB = 45;
const SPEAKING_MS = 600;

/** Somebody in a room: what they publish arrives here, what they get leaves on `subscriber`. */
export class Participant {
	readonly sid = newId('PA');
	readonly identity: string;
	/** What they publish, by track sid */
	readonly tracks = new Map<string, Track>();
	readonly subscriber = new Subscriber({
		offer: (sdp, id) => this.send('offer', new SessionDescription({ type: 'offer', sdp, id })),
		candidate: (candidate) => this.#trickle(candidate, SignalTarget.SUBSCRIBER)
	});
	readonly #publisher = newConnection();
	readonly #arrivals = new Map<RTCRtpTransceiver, MediaStreamTrack>();
	readonly #joinedAt = BigInt(Math.floor(Date.now() / 1000));
	readonly #room: MediaRoom;
	readonly #name: string;
	readonly #socket: WebSocket;
	#spokeAt = 0;

	constructor(room: MediaRoom, { identity, name }: Admission, socket: WebSocket) {
		this.#room = room;
		this.identity = identity;
		this.#name = name;
		this.#socket = socket;
		this.#publisher.onIceCandidate.subscribe((c) => this.#trickle(c, SignalTarget.PUBLISHER));
		this.#publisher.onRemoteTransceiverAdded.subscribe((transceiver) =>
			transceiver.onTrack.subscribe((track) => {
				this.#arrivals.set(transceiver, track);
				this.#arrived(track, transceiver);
			})
		);
	}

	get speaks() {
		return Date.now() - this.#spokeAt < SPEAKING_MS;
	}

	info(state = ParticipantInfo_State.ACTIVE, disconnectReason = DisconnectReason.UNKNOWN_REASON) {
		return new ParticipantInfo({
			sid: this.sid,
			identity: this.identity,
			name: this.#name,
			state,
			disconnectReason,
			joinedAt: this.#joinedAt,
			permission: { canSubscribe: true, canPublish: true, canPublishData: true },
			isPublisher: this.tracks.size > 0,
			tracks: [...this.tracks.values()].map(({ info }) => info)
		});
	}

	send<K extends Kind>(kind: K, value: Extract<Response, { case: K }>['value']) {
		if (this.#socket.readyState !== this.#socket.OPEN) return;
		const message = { case: kind, value } as Response;
		this.#socket.send(new SignalResponse({ message }).toBinary());
	}

	async receive(data: Uint8Array) {
		const { message } = SignalRequest.fromBinary(data);
		switch (message.case) {
			case 'offer':
				return this.#answer(message.value);
			case 'answer':
				return this.subscriber.answered(message.value.sdp);
			case 'trickle':
				return this.#addCandidate(message.value);
			case 'addTrack':
				return this.#announce(message.value);
			case 'mute': {
				const track = this.tracks.get(message.value.sid);
				if (!track) return;
				track.info.muted = message.value.muted;
				return this.#room.tellOthers(this);
			}
			case 'pingReq': {
				const { timestamp: lastPingTimestamp } = message.value;
				const timestamp = BigInt(Date.now());
				return this.send('pongResp', new Pong({ lastPingTimestamp, timestamp }));
			}
			case 'leave':
				return this.#room.remove(this, DisconnectReason.CLIENT_INITIATED);
		}
	}

	#trickle(candidate: RTCIceCandidate | undefined, target: SignalTarget) {
		if (!candidate) return;
		const candidateInit = JSON.stringify(candidate.toJSON());
		this.send('trickle', new TrickleRequest({ candidateInit, target }));
	}

	async #addCandidate({ candidateInit, target }: TrickleRequest) {
		const candidate = JSON.parse(candidateInit);
		// Browsers without a granted microphone hide their address; looking it up takes seconds
		if (String(candidate.candidate).includes('.local ')) return;
		const to = target === SignalTarget.PUBLISHER ? this.#publisher : this.subscriber.connection;
		await to.addIceCandidate(candidate);
	}

	/** The client says what it will publish, and sends the offer that carries it next. */
	#announce({ simulcastCodecs, ...request }: AddTrackRequest) {
		const { cid, name, type, source, muted, width, height, stream } = request;
		const sid = newId('TR');
		const info = new TrackInfo({ sid, name, type, source, muted, width, height, stream });
		this.tracks.set(sid, { info, cid, wantedCodec: simulcastCodecs[0]?.codec });
		this.send('trackPublished', new TrackPublishedResponse({ cid, track: info }));
		this.#room.tellOthers(this);
	}

	async #answer({ sdp: offer, id }: SessionDescription) {
		if (hasSeveralSizes(offer))
			console.error('[media] A picture in several sizes is not forwarded: set simulcast: false');
		const sdp = inOneSize(offer);
		const offered = offeredTracks(sdp);
		for (const track of this.tracks.values()) {
			if (offered.has(track.cid)) track.mid = offered.get(track.cid);
			else if (track.mid !== undefined) this.#unpublish(track);
		}
		await this.#publisher.setRemoteDescription({ type: 'offer', sdp });
		const described = await describe(this.#publisher, await this.#publisher.createAnswer());
		const answer = preferCodecs(described, (mid) => {
			return [...this.tracks.values()].find((track) => track.mid === mid)?.wantedCodec;
		});
		this.send('answer', new SessionDescription({ type: 'answer', sdp: answer, id }));
		// A transceiver that is used again brings no new track
		for (const [transceiver, source] of this.#arrivals) this.#arrived(source, transceiver);
	}

	#unpublish(track: Track) {
		this.tracks.delete(track.info.sid);
		for (const other of this.#room.others(this)) other.subscriber.drop(track.info.sid);
		this.#room.tellOthers(this);
	}

	#arrived(source: MediaStreamTrack, transceiver: RTCRtpTransceiver) {
		const track = [...this.tracks.values()].find(({ mid }) => mid === transceiver.mid);
		if (!track || track.source) return;
		track.source = source;
		track.askForPicture = () => {
			if (source.ssrc) void transceiver.receiver.sendRtcpPLI(source.ssrc);
		};
		source.onReceiveRtp.subscribe((packet, extensions) => {
			if (!this.tracks.has(track.info.sid)) return;
			// Only now is it known which of the codecs the browser chose
			if (!track.codec) {
				const { payloadType } = packet.header;
				track.codec = transceiver.codecs.find((codec) => codec.payloadType === payloadType);
				if (!track.codec) return;
				for (const other of this.#room.others(this)) other.subscriber.take(this.sid, track);
			}
			if (track.info.type === TrackType.AUDIO && !track.info.muted) this.#listen(extensions);
			for (const other of this.#room.others(this)) other.subscriber.forward(track.info.sid, packet);
		});
	}

	#listen(extensions: Record<string, { level?: number } | undefined> = {}) {
		const level = extensions['urn:ietf:params:rtp-hdrext:ssrc-audio-level']?.level;
		if (level !== undefined && level < SPEAKING_DB) this.#spokeAt = Date.now();
	}

	close() {
		this.#socket.close();
		this.subscriber.close();
		void this.#publisher.close();
	}
}
