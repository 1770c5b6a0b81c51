import { authStore } from '../auth/auth-state.svelte.ts';
import {
	calleeNotReachableName,
	callEndText,
	isActiveElsewhere,
	isOver,
	mergeCall,
	type Call
} from './call.ts';
import { offerInConsole } from './call-console.ts';
import {
	callRequests,
	isUnsupported,
	requestTransfer,
	type CallRequests,
	type CallStateChange,
	type HangupResult
} from './call-requests.ts';
import { CallConnection } from './connection/call-connection.svelte.ts';
import { ContactSuggestion } from './contact-suggestion.svelte.ts';
import { CurrentCall } from './current-call.svelte.ts';
import { getDeviceId, readFlagsFrom } from './device.ts';
import { IncomingCalls, UNSUPPORTED_BACKOFF_MS } from './incoming-calls.svelte.ts';
import { isCallInOtherTab } from './other-tabs.ts';
import {
	CallJoinCancelled,
	CallMedia,
	type MediaEvents,
	type MicrophoneHeir
} from './media/call-media.svelte.ts';

export const CALL_MOVED_MESSAGE = 'Call continued on your other device.';
const RETRY_SWITCH_MS = 30_000;

/** The backend refused an answer to a call, or couldn't be reached: there is no call to go on with. */
export class CallSignallingError extends Error {
	name = 'CallSignallingError';
	reason: unknown;

	constructor(reason: unknown) {
		super((reason instanceof Error && reason.message) || 'Could not answer');
		this.reason = reason;
	}
}

type CallMoved = { callId: number; otherParty: string | null; at: string };

/** The one face of this page's one-to-one call: begins and ends it, for the user and the backend. */
export class CallService {
	callMoved = $state.raw<CallMoved | null>(null);
	callsEnabled = $state(false);
	/** The callee's name, or "They", when nothing rang there */
	readonly calleeNotReachable = $derived.by(
		() => this.activeCall && calleeNotReachableName(this.activeCall)
	);

	readonly incoming: IncomingCalls;
	readonly contactSuggestion: ContactSuggestion;

	#requests: CallRequests;
	#call: CurrentCall;
	#connection: CallConnection;
	#placing: Promise<Call> | undefined;
	/** Calls whose end the backend has been told: it hears of each once */
	#reported = new Set<number>();
	#stateUnsupportedAt = -Infinity;
	#switchRetry: ReturnType<typeof setTimeout> | undefined;

	constructor(
		requests: CallRequests = callRequests,
		createMedia = (events: MediaEvents) => new CallMedia(events)
	) {
		this.#requests = requests;
		this.#call = new CurrentCall({ read: requests.read, onNews: (news) => this.#hear(news) });
		this.#connection = new CallConnection({
			call: this.#call,
			requests,
			createMedia,
			hangUp: (reason) => this.hangUp(reason),
			onMoved: () => this.#move(),
			onLeft: (reason) => this.#report(reason)
		});
		this.incoming = new IncomingCalls(requests, {
			isOccupied: () => this.#call.isOccupied,
			watchChanges: () => {
				const isCurrent = this.#call.watchTurn();
				return () => !isCurrent() || this.#call.isOccupied;
			},
			ring: (call) => this.#ring(call),
			resume: (call) => this.#connection.resume(call)
		});
		this.contactSuggestion = new ContactSuggestion(requests);
		authStore.onUserChange(() => this.#forgetUser());
	}

	get activeCall() {
		return this.#call.record;
	}
	get isRinging() {
		return this.#call.isRinging;
	}
	get media() {
		return this.#connection.media;
	}
	get giveUp() {
		return this.#connection.giveUp;
	}
	get reconnecting() {
		return this.#connection.reconnecting;
	}
	get callFailure() {
		return this.#connection.failure;
	}
	get callError() {
		return this.#call.error;
	}
	set callError(text) {
		this.#call.error = text;
	}

	/** Somebody else who calls during this call */
	get waitingCall() {
		const isNew = ({ id }: Call) => id !== this.activeCall?.id && !this.#reported.has(id);
		return this.activeCall && this.incoming.ringing.find(isNew);
	}

	#clearNotices() {
		this.callError = this.callMoved = this.#connection.failure = null;
		this.incoming.clearOffers();
	}

	// Beginning a call

	/** Calls a contact; during a call it answers that one and starts nothing. */
	placeCall = async (contactId: number): Promise<Call> => {
		if (this.activeCall) return this.activeCall;
		return (this.#placing ??= this.#place(contactId).finally(() => (this.#placing = undefined)));
	};

	async #place(contactId: number): Promise<Call> {
		const call = await this.#bring('place', () => this.#requests.place(contactId));
		if (!call) throw new CallJoinCancelled();
		await this.#connection.join(call);
		return call;
	}

	/**
	 * Answers a ringing call. Fails with a `CallSignallingError` when there is no call to be had, and
	 * with the join's own failure when only sound is missing.
	 */
	answerCall = async (id: number): Promise<void> => {
		if (this.activeCall && this.activeCall.id !== id) await this.#makeWayFor(id);
		const ringing = this.activeCall;
		const answer = async () => withName(await this.#requests.answer(id), ringing);
		const call = await this.#bring('answer', answer, id).catch((error) => {
			throw new CallSignallingError(error);
		});
		if (call) await this.#connection.join(call);
	};

	/** Picked up on the phone's own screen in the middle of another, which ends only for one to be had. */
	async #makeWayFor(id: number) {
		const next = await this.#requests.read(id).catch((error) => {
			throw new CallSignallingError(error);
		});
		if (next.status !== 'ringing')
			throw new CallSignallingError(new Error('That call has already ended.'));
		if (this.activeCall?.id !== id) await this.hangUp();
	}

	/** Tries once more to get sound into the call. */
	retryMedia = async (): Promise<void> => {
		const call = this.activeCall;
		if (!call) return;
		if (!call.is_caller) return this.answerCall(call.id);
		if (call.status === 'accepted') return this.transferCallHere(call.id, 'reconnect');
		this.callError = this.#connection.failure = null;
		this.giveUp.attemptStarted();
		await this.#connection.join(call);
	};

	/** Continues a call here that another device has, or that this tab had before a reload. */
	transferCallHere = async (id: number, mode: MicrophoneHeir = 'handoff'): Promise<void> => {
		const offered = this.incoming.liveElsewhere ?? this.incoming.resumeOffer;
		const transfer = async () => withName(await requestTransfer(this.#requests, id), offered);
		// Whoever has it by then keeps it
		const call = await this.#bring('answer', transfer, id, () => {}).catch((error) => {
			if (this.activeCall) void this.giveUp.mediaJoinFailed();
			throw error;
		});
		if (!call) return;
		this.#reported.delete(id);
		await this.#connection.join(call, { rejoin: true, inherit: mode });
	};

	/** Asks the backend for a call and takes it; null when something else has begun meanwhile. */
	async #bring(
		stage: 'place' | 'answer',
		request: () => Promise<Call>,
		id?: number,
		late: (call: Call) => unknown = (call) => this.#requests.hangUp(call.id)
	): Promise<Call | null> {
		this.#clearNotices();
		this.giveUp.attemptStarted();
		const isCurrent = this.#call.begin();
		return this.#call.bring(async () => {
			try {
				const call = await request();
				if (isCurrent()) {
					this.#call.take(call);
					return call;
				}
				late(call);
				return null;
			} catch (error) {
				if (!isCurrent()) return null;
				this.#connection.recordFailure(stage, error, { id });
				throw error;
			}
		});
	}

	#ring(call: Call) {
		// Its hang-up may not have reached the backend
		if (this.#reported.has(call.id)) return;
		this.#call.begin();
		// "No answer." of an earlier call would hide this one
		this.callError = this.#connection.failure = null;
		this.incoming.clearOffers();
		this.#call.take(call);
	}

	// Ending a call

	/** Ends the call here and now; the backend is told, whatever it answers. Never fails. */
	hangUp = async (reason?: string): Promise<void> => {
		const call = this.activeCall;
		if (call) this.#reported.add(call.id);
		const told = call && this.#tellHangUp(call.id, reason);
		this.#connection.close();
		const { signInId } = authStore;
		const result = await told;
		if (!call || signInId !== authStore.signInId) return;
		if (result === 'moved') this.callMoved = movedFrom(call);
		else if (result === 'done' && !reason) void this.contactSuggestion.check(call.id);
	};

	async #tellHangUp(id: number, reason?: string): Promise<HangupResult> {
		// Rings here, but may just have been answered in another tab, which goes on with it
		if (this.isRinging && !this.#call.isAsking && (await isCallInOtherTab())) return 'unknown';
		return this.#requests.hangUp(id, reason);
	}

	/** Ends one certain call, which may not be the one that is up. */
	endCall = async (id: number, reason?: string): Promise<void> => {
		if (this.activeCall?.id === id) return this.hangUp(reason);
		this.#reported.add(id);
		await this.#requests.hangUp(id, reason);
	};

	/** Tells the backend in passing that this side is gone; false when it knows. */
	#report(reason: 'page_left' | 'sdk_left'): boolean {
		const call = this.activeCall;
		if (!call || isOver(call) || this.#reported.has(call.id)) return false;
		this.#reported.add(call.id);
		void this.#requests.hangUpOnLeave(call.id, reason, authStore.token).then((result) => {
			if (result === 'moved' && (!this.activeCall || this.activeCall.id === call.id))
				this.#move(call);
		});
		return true;
	}

	#hear(news: Call) {
		const call = this.activeCall;
		if (call?.id !== news.id) return;
		if (isOver(news)) {
			const text = callEndText(news.status, call.is_caller);
			this.#connection.close();
			if (text) this.callError = text;
			else void this.contactSuggestion.check(call.id);
			return;
		}
		if (isActiveElsewhere(news, getDeviceId())) return this.#move();
		// Answered in another tab, which has it now
		if (this.isRinging && news.status === 'accepted' && !this.#call.isAsking)
			return this.#connection.close();
		const merged = mergeCall(call, news);
		if (merged !== call) this.#call.update(merged);
		if (merged.video_allowed !== undefined) this.media.videoAllowed = merged.video_allowed;
	}

	/** Another device of this user has the call now. */
	#move(call = this.activeCall) {
		this.#connection.close();
		if (call) this.callMoved = movedFrom(call);
		this.callError = null;
	}

	#forgetUser() {
		// Signed out in another tab: the other side would go on listening to nobody
		if (this.activeCall && !this.isRinging)
			void this.#requests.hangUpOnLeave(this.activeCall.id, 'sdk_left', this.#call.token);
		this.#connection.close();
		this.#clearNotices();
		this.callsEnabled = false;
		this.#reported.clear();
		clearTimeout(this.#switchRetry);
		if (authStore.isAuthenticated) void this.loadCallsEnabled();
	}

	dismissCallMoved = () => (this.callMoved = null);

	// Microphone and camera

	toggleMicMute = async () => {
		await this.media.microphone.toggle();
		await this.#reportState({ muted: this.media.microphone.muted });
	};

	toggleCallVideo = async () => {
		await this.media.camera.toggle();
		await this.#reportState({ video: this.media.camera.on });
	};

	async #reportState(change: CallStateChange) {
		if (!this.activeCall || Date.now() - this.#stateUnsupportedAt < UNSUPPORTED_BACKOFF_MS) return;
		try {
			const response = await this.#requests.reportState(this.activeCall.id, change);
			this.#stateUnsupportedAt = isUnsupported(response) ? Date.now() : -Infinity;
		} catch {
			// The next toggle tells it
		}
	}

	/** Asks whether this user has calls; without an answer the last one holds, and it asks again. */
	loadCallsEnabled = async (): Promise<boolean> => {
		const { signInId } = authStore;
		clearTimeout(this.#switchRetry);
		try {
			const enabled = await this.#requests.areCallsEnabled();
			if (signInId === authStore.signInId) this.callsEnabled = enabled;
		} catch {
			if (signInId === authStore.signInId && authStore.isAuthenticated)
				this.#switchRetry = setTimeout(this.loadCallsEnabled, RETRY_SWITCH_MS);
		}
		return this.callsEnabled;
	};
}

/** Not every answer names the other side again. */
const withName = (call: Call, known: Call | null): Call => ({
	...call,
	other_party: call.other_party ?? (known?.id === call.id ? known.other_party : null)
});

const movedFrom = (call: Call): CallMoved => ({
	callId: call.id,
	otherParty: call.other_party ?? null,
	at: new Date().toISOString()
});

export const callService = new CallService();

readFlagsFrom(location.search);
offerInConsole(callService.media);
