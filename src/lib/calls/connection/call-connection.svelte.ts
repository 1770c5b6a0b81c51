/*
 * Keeps this side's media joined to the page's current call and decides what follows when that
 * fails. A first join and a rejoin both end in `#join`, which stops the give-up countdown or
 * records the failure; a rejoin asks the backend first whether the call can still be entered.
 * Reconnecting and resuming take a check from `begin()` and consult it after waiting, so that an
 * overtaken attempt leaves the newer state alone. Media events come in through the constructor,
 * and `close` winds everything down.
 */
import type { Call } from '../call.ts';
import { describeCallFailure, type CallFailure } from '../call-failure.ts';
import { classifyHangupConflict, type CallRequests } from '../call-requests.ts';
import type { CurrentCall } from '../current-call.svelte.ts';
import { getDeviceId } from '../device.ts';
import { CallJoinCancelled, CallMedia, type MediaEvents } from '../media/call-media.svelte.ts';
import { ring } from '../ring.svelte.ts';
import { disconnectText, DUPLICATE_IDENTITY, joinFailureText } from './disconnect.ts';
import { createMediaGiveUpController } from './give-up.svelte.ts';
import { installFreezeGuard } from './page-lifecycle.ts';
import { runReconnectLoop, type RejoinResult } from './reconnect.ts';
import { clearResumeRecord, writeResumeRecord } from './resume.ts';

const MIC_STOPPED_MESSAGE =
	'Your microphone stopped. The other person can no longer hear you. End the call and start it again.';
const RECONNECT_FAILED_MESSAGE =
	'The connection was lost and could not be re-established. The call has ended.';

type Options = {
	call: CurrentCall;
	requests: CallRequests;
	createMedia: (events: MediaEvents) => CallMedia;
	hangUp: (reason?: string) => Promise<unknown>;
	/** Another device of this user has the call now */
	onMoved: () => void;
	/** This side is gone; answers whether that was news to the backend */
	onLeft: (reason: 'page_left' | 'sdk_left') => boolean;
};

type JoinOptions = Parameters<CallMedia['join']>[1];

/** Gets sound into the page's call, and back into it after a lost line, a frozen tab or a reload. */
export class CallConnection {
	reconnecting = $state(false);
	failure = $state.raw<CallFailure | null>(null);
	readonly media: CallMedia;
	/** Ends a call that has no sound on this side, unless the user tries again in time */
	readonly giveUp;
	#options: Options;
	#call: CurrentCall;

	constructor(options: Options) {
		const { call, requests, createMedia, hangUp } = options;
		this.#options = options;
		this.#call = call;
		this.giveUp = createMediaGiveUpController({ probe: requests.takesReasons, hangUp });
		this.media = createMedia({
			onRoom: (signal) => this.#outlivePage(signal),
			onOtherLeft: call.watch.pollNow,
			onDisconnected: (reason) => this.#answerDisconnect(reason),
			// `??=` leaves an error that is already on show in place.
			onMicrophoneStopped: () => (call.error ??= MIC_STOPPED_MESSAGE),
			onMicrophoneRestarted: () => {
				// Clears its own message only; another error must survive the microphone's return.
				if (call.error === MIC_STOPPED_MESSAGE) call.error = null;
			}
		});
	}

	recordFailure(stage: CallFailure['stage'], error: unknown, call?: Partial<Call>) {
		// Without `call` the id comes from the current record, and the room details stay
		// undefined.
		this.failure = describeCallFailure(stage, error, {
			callId: call?.id ?? this.#call.record?.id,
			wsUrl: call?.ws_url,
			iceServerCount: call?.ice_servers?.length,
			mediaPath: this.media.mediaPath,
			ringAudio: ring.audio
		});
		console.error('[call] failed', error);
	}

	/** Who hangs up while the room is being joined doesn't want to hear of it. */
	async join(call: Call, options?: JoinOptions) {
		// The reconnect loop goes to `#join` directly, so a join that comes through here is not
		// part of it.
		this.reconnecting = false;
		try {
			await this.#join(call, options);
		} catch (error) {
			// A cancelled join resolves just like a successful one and starts no countdown.
			if (error instanceof CallJoinCancelled) return;
			// Not awaited, so the caller gets the error without waiting for the backend to be
			// asked about reasons.
			void this.giveUp.mediaJoinFailed();
			throw error;
		}
	}

	/** Goes on with the call that this tab had before a reload. */
	async resume(call: Call): Promise<boolean> {
		const isCurrent = this.#call.begin();
		this.#call.take(call);
		const result = await this.#rejoin(call, isCurrent);
		if (result === 'joined') return true;
		// The rejoin may have been overtaken while it ran; the drop and the error below must not
		// hit what is current now.
		if (!isCurrent()) return false;
		if (result === 'ended') this.#call.drop();
		else {
			// Null gives the general text, used only if `#join` has not already left a more exact
			// one.
			this.#call.error ??= joinFailureText(null);
			void this.giveUp.mediaJoinFailed();
		}
		return false;
	}

	close() {
		void this.media.leave();
		this.giveUp.reset();
		this.reconnecting = false;
		// Otherwise a reload soon after could find the note and try to resume a call that was
		// closed.
		clearResumeRecord();
		this.#call.drop();
	}

	async #join(call: Call, options?: JoinOptions) {
		try {
			await this.media.join(call, options);
			this.giveUp.attemptSucceeded();
		} catch (error) {
			if (!(error instanceof CallJoinCancelled)) {
				this.#call.error = joinFailureText(error);
				this.recordFailure('connect', error, call);
			}
			throw error;
		}
	}

	async #rejoin({ id, is_caller }: Call, stillWanted: () => boolean): Promise<RejoinResult> {
		const { requests, onMoved } = this.#options;
		try {
			const response = await requests.rejoin(id);
			if (response.status === 409) {
				// A conflict ends the attempts either way; a move to another device is passed on
				// only while this call still matters.
				const isMoved = (await classifyHangupConflict(response)) === 'moved';
				if (isMoved && stillWanted()) onMoved();
				return 'ended';
			}
			// A caller has no call to answer, so 404 is final and ends the loop without further
			// tries. For the callee it leads to `answer` below.
			if (response.status === 404 && is_caller) return 'unavailable';
			if (!response.ok && response.status !== 404) return 'failed';
			const call: Call = response.ok ? await response.json() : await requests.answer(id);
			// The call may have ended during the request; without this check its room would be
			// joined all the same.
			if (!stillWanted()) return 'failed';
			await this.#join(call, { rejoin: true, inherit: 'reconnect' });
			return 'joined';
		} catch {
			// Whatever throws, be it the network, the parsing or the join, counts as one failed
			// attempt that may be repeated.
			return 'failed';
		}
	}

	async #reconnect(call: Call) {
		const isCurrent = this.#call.begin();
		void this.media.leave();
		this.reconnecting = true;
		// A hang-up that reaches the record stops the loop even though this is still the current
		// turn.
		const stillWanted = () => isCurrent() && this.#call.record?.status === 'accepted';
		await runReconnectLoop({
			attempt: async () => {
				const result = await this.#rejoin(call, stillWanted);
				// The next attempt comes by itself
				if (result === 'failed' && stillWanted()) this.#call.error = null;
				return result;
			},
			stillWanted,
			giveUp: () => {
				const ended = this.#options.hangUp('reconnect_failed');
				// Set while the hang-up is still under way; the loop waits for the returned
				// promise.
				this.#call.error = RECONNECT_FAILED_MESSAGE;
				return ended;
			},
			onEnded: this.#call.watch.pollNow
		});
		// A newer turn with a call of its own manages the flag itself, and clearing it here could
		// hide its reconnect.
		if (isCurrent() || !this.#call.record) this.reconnecting = false;
	}

	#answerDisconnect(reason: number | undefined) {
		// Must come first: `disconnectText` has a text for this reason, so the call would be
		// rejoined here and taken back from the other device.
		if (reason === DUPLICATE_IDENTITY) return this.#options.onMoved();
		const call = this.#call.record;
		const text = disconnectText(reason);
		// Only an end with a text is worth a reconnect: 9 leads to one, while 5 gives null and
		// falls through to leaving.
		if (text && call?.status === 'accepted') return void this.#reconnect(call);
		this.#call.error ??= text;
		void this.media.leave();
		// The call is dropped only if the backend had not known that this side left.
		if (call?.status === 'accepted' && this.#options.onLeft('sdk_left')) this.#call.drop();
	}

	#outlivePage(signal: AbortSignal) {
		installFreezeGuard({
			signal,
			onResume: this.#call.watch.pollNow,
			onLeaving: () => {
				const call = this.#call.record;
				// Only an accepted call is noted, as a reload ignores any other.
				if (call?.status === 'accepted') writeResumeRecord(call.id, getDeviceId());
			},
			onLeft: () => this.#options.onLeft('page_left')
		});
	}
}
