import {
	DisconnectReason,
	JoinResponse,
	LeaveRequest,
	LeaveRequest_Action,
	ParticipantInfo_State,
	ParticipantUpdate,
	Room,
	SpeakerInfo,
	SpeakersChanged
} from '@livekit/protocol';
import { newId, type Participant } from './participant.ts';

const SPEAKERS_EVERY_MS = 300;
/** Clients ping every few seconds; one that is silent for so long is gone */
export const PING_TIMEOUT_SECONDS = 15;

export class MediaRoom {
	readonly people = new Set<Participant>();
	readonly #sid = newId('RM');
	readonly #name: string;
	readonly #onEmpty: () => void;
	readonly #timer = setInterval(() => this.#tellSpeakers(), SPEAKERS_EVERY_MS).unref();
	#speaking = new Set<Participant>();

	constructor(name: string, onEmpty: () => void) {
		this.#name = name;
		this.#onEmpty = onEmpty;
	}

	others = (one: Participant) => [...this.people].filter((other) => other !== one);

	tellOthers(one: Participant, info = one.info()) {
		for (const other of this.others(one))
			other.send('update', new ParticipantUpdate({ participants: [info] }));
	}

	add(one: Participant) {
		const before = [...this.people].find(({ identity }) => identity === one.identity);
		if (before) this.#dismiss(before, DisconnectReason.DUPLICATE_IDENTITY);
		this.people.add(one);
		one.send(
			'join',
			new JoinResponse({
				room: new Room({ sid: this.#sid, name: this.#name }),
				participant: one.info(),
				otherParticipants: this.others(one).map((other) => other.info()),
				serverInfo: { version: '1.8.0', protocol: 15 },
				subscriberPrimary: false,
				pingInterval: 5,
				pingTimeout: PING_TIMEOUT_SECONDS
			})
		);
		this.tellOthers(one);
		for (const other of this.others(one))
			for (const track of other.tracks.values()) one.subscriber.take(other.sid, track);
	}

	remove(one: Participant, reason: DisconnectReason) {
		if (!this.people.has(one)) return;
		this.#dismiss(one, reason);
		if (this.people.size) return;
		clearInterval(this.#timer);
		this.#onEmpty();
	}

	/** Ends somebody's stay; the client is told why unless it left by itself. */
	#dismiss(one: Participant, reason: DisconnectReason) {
		this.people.delete(one);
		if (reason !== DisconnectReason.CLIENT_INITIATED)
			one.send('leave', new LeaveRequest({ reason, action: LeaveRequest_Action.DISCONNECT }));
		for (const other of this.people)
			for (const sid of one.tracks.keys()) other.subscriber.drop(sid);
		this.tellOthers(one, one.info(ParticipantInfo_State.DISCONNECTED, reason));
		one.close();
	}

	#tellSpeakers() {
		const speaking = new Set([...this.people].filter((one) => one.speaks));
		const changed = [...this.people]
			.filter((one) => speaking.has(one) !== this.#speaking.has(one))
			.map((one) => {
				const active = speaking.has(one);
				return new SpeakerInfo({ sid: one.sid, level: active ? 0.5 : 0, active });
			});
		this.#speaking = speaking;
		if (!changed.length) return;
		for (const one of this.people)
			one.send('speakersChanged', new SpeakersChanged({ speakers: changed }));
	}
}
