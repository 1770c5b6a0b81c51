import { BUILD_ID } from '$app/env/public';
import { authStore } from '../auth/auth-state.svelte.ts';
import {
	calleeNotReachableName,
	callEndText,
	isActiveElsewhere,
	isOver,
	mergeCall,
	type Call
} from './call.ts';
import { describeCallFailure, type CallFailure } from './call-failure.ts';
import { CallJoinCancelled, CallMedia, type MicrophoneHeir } from './media/call-media.svelte.ts';
import {
	callRequests,
	classifyHangupConflict,
	isUnsupported,
	type CallRequests,
	type CallStateChange
} from './call-requests.ts';
import { formatCallStats } from './media/call-stats.ts';
import { CallWatch } from './call-watch.ts';
import {
	getDeviceId,
	isCallIceLan,
	isCallRelayOnly,
	readFlagsFrom,
	setCallIceLan,
	setCallRelayOnly
} from './device.ts';
import { disconnectText, DUPLICATE_IDENTITY, joinFailureText } from './media/disconnect.ts';
import { createMediaGiveUpController } from './give-up.svelte.ts';
import { IncomingCalls, UNSUPPORTED_BACKOFF_MS } from './incoming-calls.svelte.ts';
import { claimCall } from './other-tabs.ts';
import { installFreezeGuard, isFreezeGuardInstalled, lastResumeAt } from './page-lifecycle.ts';
import { runReconnectLoop, type RejoinResult } from './reconnect.ts';
import { ring } from './ring.svelte.ts';
import { clearResumeRecord, writeResumeRecord } from './resume.ts';

export const CALL_MOVED_MESSAGE = 'Call continued on your other device.';
const MIC_STOPPED_MESSAGE =
	'Your microphone stopped. The other person can no longer hear you. End the call and start it again.';
const RECONNECT_FAILED_MESSAGE =
	'The connection was lost and could not be re-established. The call has ended.';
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
type ContactSuggestion = {
	callId: number;
	displayName: string;
	existingContactName: string | null;
};

declare global {
	interface Window {
		/** A call is up, ringing included: the page must not be reloaded by itself */
		__qlCallActive?: boolean;
		/** When it came up, in milliseconds; 0 afterwards */
		__qlCallActiveSince?: number;
	}
}

/**
 * The one owner of this page's one-to-one call, from ringing to hang-up. Whatever the user or the
 * backend does last wins: each such step begins a new turn, and what an older turn still waits for
 * changes nothing any more.
 */
export class CallService {
	#call = $state.raw<Call | null>(null);
	callsEnabled = $state(false);
	callError = $state<string | null>(null);
	callFailure = $state.raw<CallFailure | null>(null);
	callMoved = $state.raw<CallMoved | null>(null);
	/** The callee's name, or "They", when nothing rang there */
	calleeNotReachable = $state<string | null>(null);
	contactSuggestion = $state.raw<ContactSuggestion | null>(null);
	reconnecting = $state(false);

	readonly media: CallMedia;
	readonly incoming: IncomingCalls;
	/** Ends a call that has no sound on this side, unless the user tries again in time */
	readonly giveUp = createMediaGiveUpController({
		probe: () => this.#requests.takesReasons(),
		hangUp: (reason) => this.hangUp(reason)
	});

	#requests: CallRequests;
	#watch: CallWatch;
	#turn = 0;
	#placing: Promise<Call> | undefined;
	/** Requests under way that bring a call here */
	#asking = 0;
	/** Of the call's user, who may have signed out in another tab when it ends */
	#token: string | null = null;
	/** Calls whose end the backend has been told: it hears of each once */
	#reported = new Set<number>();
	#stateUnsupportedAt = -Infinity;
	#switchRetry: ReturnType<typeof setTimeout> | undefined;
	#unclaim: (() => void) | undefined;

	constructor(
		requests: CallRequests = callRequests,
		createMedia = (events: ConstructorParameters<typeof CallMedia>[0]) => new CallMedia(events)
	) {
		this.#requests = requests;
		this.#watch = new CallWatch({ read: requests.read, onNews: (call) => this.#hear(call) });
		this.media = createMedia({
			onRoom: (signal) => this.#outlivePage(signal),
			onOtherLeft: this.#watch.pollNow,
			onDisconnected: (reason) => this.#answerDisconnect(reason),
			onMicrophoneStopped: () => (this.callError ??= MIC_STOPPED_MESSAGE),
			onMicrophoneRestarted: () => {
				if (this.callError === MIC_STOPPED_MESSAGE) this.callError = null;
			}
		});
		this.incoming = new IncomingCalls(requests, {
			isOccupied: () => this.#isOccupied,
			watchChanges: () => {
				const turn = this.#turn;
				return () => turn !== this.#turn || this.#isOccupied;
			},
			ring: (call) => this.#ring(call),
			resume: (call) => this.#resume(call)
		});
		authStore.onUserChange(() => this.#forgetUser());
	}

	get activeCall() {
		return this.#call;
	}
	get isRinging() {
		return this.#call?.status === 'ringing' && !this.#call.is_caller;
	}

	/** Somebody else who calls during this call */
	get waitingCall() {
		const isNew = ({ id }: Call) => id !== this.#call?.id && !this.#reported.has(id);
		return this.#call && this.incoming.ringing.find(isNew);
	}

	get #isOccupied() {
		return !!this.#call || this.#asking > 0;
	}

	async #ask(request: () => Promise<Call>): Promise<Call> {
		this.#asking++;
		try {
			return await request();
		} finally {
			this.#asking--;
		}
	}

	/** Answers whether no later step has begun since. */
	#begin(): () => boolean {
		const turn = ++this.#turn;
		return () => turn === this.#turn;
	}

	#setCall(call: Call | null) {
		const was = !!this.#call;
		this.#call = call;
		if (call) this.#token = authStore.token;
		// Every tab may ring; once one has the call, the others keep still
		if (call && !this.isRinging) this.#unclaim ??= claimCall();
		else {
			this.#unclaim?.();
			this.#unclaim = undefined;
		}
		if (was === !!call) return;
		window.__qlCallActive = !!call;
		window.__qlCallActiveSince = call ? Date.now() : 0;
		if (!call) window.dispatchEvent(new CustomEvent('ql-call-ended'));
	}

	#clearNotices() {
		this.callError = this.callFailure = this.callMoved = this.calleeNotReachable = null;
		this.incoming.clearOffers();
	}

	#recordFailure(stage: CallFailure['stage'], error: unknown, call?: Partial<Call>) {
		this.callFailure = describeCallFailure(stage, error, {
			callId: call?.id ?? this.#call?.id,
			wsUrl: call?.ws_url,
			iceServerCount: call?.ice_servers?.length,
			mediaPath: this.media.mediaPath,
			ringAudio: ring.audio
		});
		console.error('[call] failed', error);
	}

	// Beginning a call

	/** Calls a contact; during a call it answers that one and starts nothing. */
	placeCall = async (contactId: number): Promise<Call> => {
		if (this.#call) return this.#call;
		return (this.#placing ??= this.#place(contactId).finally(() => (this.#placing = undefined)));
	};

	async #place(contactId: number): Promise<Call> {
		this.#clearNotices();
		const isCurrent = this.#begin();
		let call: Call;
		try {
			call = await this.#ask(() => this.#requests.place(contactId));
		} catch (error) {
			if (!isCurrent()) throw new CallJoinCancelled();
			this.#recordFailure('place', error);
			throw error;
		}
		if (!isCurrent()) {
			void this.#requests.hangUp(call.id);
			throw new CallJoinCancelled();
		}
		this.#setCall(call);
		this.calleeNotReachable = calleeNotReachableName(call);
		this.#watch.start(call.id);
		await this.#joinUnlessLeft(call);
		return call;
	}

	/**
	 * Answers a ringing call. Fails with a `CallSignallingError` when there is no call to be had, and
	 * with the join's own failure when only sound is missing.
	 */
	answerCall = async (id: number): Promise<void> => {
		if (this.#call && this.#call.id !== id) await this.#makeWayFor(id);
		const ringing = this.#call;
		this.#clearNotices();
		this.giveUp.attemptStarted();
		const isCurrent = this.#begin();
		let answer: Call;
		try {
			answer = await this.#ask(() => this.#requests.answer(id));
		} catch (error) {
			if (!isCurrent()) return;
			this.#recordFailure('answer', error, { id });
			throw new CallSignallingError(error);
		}
		// The user hung up while the answer was on its way
		if (!isCurrent()) return void this.#requests.hangUp(id);
		this.#takeUp(answer, ringing);
		await this.#joinUnlessLeft(answer);
	};

	/** Picked up on the phone's own screen in the middle of another, which ends only for one to be had. */
	async #makeWayFor(id: number) {
		const next = await this.#requests.read(id).catch((error) => {
			throw new CallSignallingError(error);
		});
		if (next.status !== 'ringing')
			throw new CallSignallingError(new Error('That call has already ended.'));
		if (this.#call?.id !== id) await this.hangUp();
	}

	/** Tries once more to get sound into the call. */
	retryMedia = async (): Promise<void> => {
		const call = this.#call;
		if (!call) return;
		if (!call.is_caller) return this.answerCall(call.id);
		if (call.status === 'accepted') return this.transferCallHere(call.id, 'reconnect');
		this.callError = this.callFailure = null;
		this.giveUp.attemptStarted();
		await this.#joinUnlessLeft(call);
	};

	/** Continues a call here that another device has, or that this tab had before a reload. */
	transferCallHere = async (id: number, mode: MicrophoneHeir = 'handoff'): Promise<void> => {
		const offered = this.incoming.liveElsewhere ?? this.incoming.resumeOffer;
		this.#clearNotices();
		this.giveUp.attemptStarted();
		const isCurrent = this.#begin();
		let call: Call;
		try {
			call = await this.#ask(() => this.#requestTransfer(id));
		} catch (error) {
			if (!isCurrent()) return;
			this.#recordFailure('answer', error, { id });
			if (this.#call) void this.giveUp.mediaJoinFailed();
			throw error;
		}
		if (!isCurrent()) return;
		this.#reported.delete(id);
		this.#takeUp(call, offered);
		await this.#joinUnlessLeft(call, { rejoin: true, inherit: mode });
	};

	async #requestTransfer(id: number): Promise<Call> {
		for (const request of [this.#requests.transfer, this.#requests.rejoin]) {
			const response = await request(id);
			if (response.ok) return response.json();
			if (response.status === 409) throw new Error('That call has already ended.');
			if (!isUnsupported(response)) throw new Error('Could not continue that call here.');
		}
		return this.#requests.answer(id);
	}

	#takeUp(call: Call, known: Call | null) {
		const other_party = call.other_party ?? (known?.id === call.id ? known.other_party : null);
		this.reconnecting = false;
		this.#setCall({ ...call, other_party });
		this.#watch.start(call.id);
	}

	#ring(call: Call) {
		// Its hang-up may not have reached the backend
		if (this.#reported.has(call.id)) return;
		this.#begin();
		// "No answer." of an earlier call would hide this one
		this.callError = this.callFailure = null;
		this.incoming.clearOffers();
		this.#setCall(call);
		this.#watch.start(call.id);
	}

	async #resume(call: Call): Promise<boolean> {
		const isCurrent = this.#begin();
		this.#setCall(call);
		this.#watch.start(call.id);
		const result = await this.#rejoin(call, isCurrent);
		if (result === 'joined') return true;
		if (!isCurrent()) return false;
		if (result === 'ended') {
			this.#watch.stop();
			this.#setCall(null);
		} else {
			this.callError ??= joinFailureText(null);
			void this.giveUp.mediaJoinFailed();
		}
		return false;
	}

	// The media room

	async #join(call: Call, options?: Parameters<CallMedia['join']>[1]) {
		try {
			await this.media.join(call, options);
			this.giveUp.attemptSucceeded();
		} catch (error) {
			if (!(error instanceof CallJoinCancelled)) {
				this.callError = joinFailureText(error);
				this.#recordFailure('connect', error, call);
			}
			throw error;
		}
	}

	/** Who hangs up while the room is being joined doesn't want to hear of it. */
	async #joinUnlessLeft(call: Call, options?: Parameters<CallMedia['join']>[1]) {
		try {
			await this.#join(call, options);
		} catch (error) {
			if (error instanceof CallJoinCancelled) return;
			void this.giveUp.mediaJoinFailed();
			throw error;
		}
	}

	async #rejoin({ id, is_caller }: Call, stillWanted: () => boolean): Promise<RejoinResult> {
		let call: Call;
		try {
			const response = await this.#requests.rejoin(id);
			if (response.status === 409) {
				const isMoved = (await classifyHangupConflict(response)) === 'moved';
				if (isMoved && stillWanted()) this.#move();
				return 'ended';
			}
			if (response.status === 404) {
				if (is_caller) return 'unavailable';
				call = await this.#requests.answer(id);
			} else if (response.ok) call = await response.json();
			else return 'failed';
		} catch {
			return 'failed';
		}
		if (!stillWanted()) return 'failed';
		try {
			await this.#join(call, { rejoin: true, inherit: 'reconnect' });
			return 'joined';
		} catch {
			return 'failed';
		}
	}

	async #reconnect(call: Call) {
		const isCurrent = this.#begin();
		void this.media.leave();
		this.reconnecting = true;
		const stillWanted = () => isCurrent() && this.#call?.status === 'accepted';
		await runReconnectLoop({
			attempt: async () => {
				const result = await this.#rejoin(call, stillWanted);
				// The next attempt comes by itself
				if (result === 'failed' && stillWanted()) this.callError = null;
				return result;
			},
			stillWanted,
			giveUp: () => {
				const ended = this.hangUp('reconnect_failed');
				this.callError = RECONNECT_FAILED_MESSAGE;
				return ended;
			},
			onEnded: this.#watch.pollNow
		});
		if (isCurrent() || !this.#call) this.reconnecting = false;
	}

	#answerDisconnect(reason: number | undefined) {
		if (reason === DUPLICATE_IDENTITY) return this.#move();
		const call = this.#call;
		const text = disconnectText(reason);
		if (text && call?.status === 'accepted') return void this.#reconnect(call);
		this.callError ??= text;
		void this.media.leave();
		if (call?.status !== 'accepted' || !this.#report('sdk_left', call)) return;
		this.#begin();
		this.#watch.stop();
		this.#setCall(null);
	}

	#outlivePage(signal: AbortSignal) {
		installFreezeGuard({
			signal,
			onResume: this.#watch.pollNow,
			onLeaving: () => {
				if (this.#call?.status === 'accepted') writeResumeRecord(this.#call.id, getDeviceId());
			},
			onLeft: () => this.#report('page_left', this.#call)
		});
	}

	/** Tells the backend in passing that this side is gone; false when it knows. */
	#report(reason: 'page_left' | 'sdk_left', call: Call | null): boolean {
		if (!call || isOver(call) || this.#reported.has(call.id)) return false;
		this.#reported.add(call.id);
		void this.#requests.hangUpOnLeave(call.id, reason, authStore.token).then((result) => {
			if (result === 'moved' && (!this.#call || this.#call.id === call.id)) this.#move(call);
		});
		return true;
	}

	// Ending a call

	/** Ends the call here and now; the backend is told, whatever it answers. Never fails. */
	hangUp = async (reason?: string): Promise<void> => {
		const call = this.#call;
		if (call) this.#reported.add(call.id);
		const told = call && this.#requests.hangUp(call.id, reason);
		this.#close();
		const { signInId } = authStore;
		const result = await told;
		if (!call || signInId !== authStore.signInId) return;
		if (result === 'moved') this.callMoved = movedFrom(call);
		else if (result === 'done' && !reason) void this.checkContactSuggestion(call.id);
	};

	/** Ends one certain call, which may not be the one that is up. */
	endCall = async (id: number, reason?: string): Promise<void> => {
		if (this.#call?.id === id) return this.hangUp(reason);
		this.#reported.add(id);
		await this.#requests.hangUp(id, reason);
	};

	#hear(news: Call) {
		const call = this.#call;
		if (call?.id !== news.id) return this.#watch.stop();
		if (isOver(news)) return this.#endFromServer(call, callEndText(news.status, call.is_caller));
		if (isActiveElsewhere(news, getDeviceId())) return this.#move();
		// Answered in another tab, which has it now
		if (this.isRinging && news.status === 'accepted' && !this.#asking) return this.#close();
		const merged = mergeCall(call, news);
		if (merged !== call) this.#setCall(merged);
		if (merged.video_allowed !== undefined) this.media.videoAllowed = merged.video_allowed;
	}

	#endFromServer(call: Call, text: string | null) {
		this.#close();
		if (text) this.callError = text;
		else void this.checkContactSuggestion(call.id);
	}

	/** Another device of this user has the call now. */
	#move(call = this.#call) {
		this.#close();
		if (call) this.callMoved = movedFrom(call);
		this.callError = null;
	}

	#close() {
		this.#begin();
		this.#watch.stop();
		void this.media.leave();
		this.giveUp.reset();
		this.reconnecting = false;
		clearResumeRecord();
		this.#setCall(null);
	}

	#forgetUser() {
		// Signed out in another tab: the other side would go on listening to nobody
		if (this.#call && !this.isRinging)
			void this.#requests.hangUpOnLeave(this.#call.id, 'sdk_left', this.#token);
		this.#close();
		this.#clearNotices();
		this.contactSuggestion = null;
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
		if (!this.#call || Date.now() - this.#stateUnsupportedAt < UNSUPPORTED_BACKOFF_MS) return;
		try {
			const response = await this.#requests.reportState(this.#call.id, change);
			this.#stateUnsupportedAt = isUnsupported(response) ? Date.now() : -Infinity;
		} catch {
			// The next toggle tells it
		}
	}

	// After a call

	checkContactSuggestion = async (callId: number) => {
		const { signInId } = authStore;
		const answer = await this.#requests.suggestion(callId).catch(() => null);
		if (!answer?.suggested || !answer.display_name || signInId !== authStore.signInId) return;
		this.contactSuggestion = {
			callId,
			displayName: answer.display_name,
			existingContactName: answer.existing_contact_name ?? null
		};
	};

	acceptContactSuggestion = async (): Promise<boolean> => {
		const suggestion = this.contactSuggestion;
		if (!suggestion) return false;
		try {
			await this.#requests.acceptSuggestion(suggestion.callId);
		} catch {
			return false;
		}
		if (this.contactSuggestion === suggestion) this.contactSuggestion = null;
		return true;
	};

	dismissContactSuggestion = () => (this.contactSuggestion = null);

	// The switch for calls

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

const movedFrom = (call: Call): CallMoved => ({
	callId: call.id,
	otherParty: call.other_party ?? null,
	at: new Date().toISOString()
});

export const callService = new CallService();

readFlagsFrom(location.search);

/** For whoever looks into a bad call with the browser's console. */
Object.assign(window, {
	__qlCall: {
		setCallRelayOnly,
		relayOnly: isCallRelayOnly,
		setCallIceLan,
		iceLan: isCallIceLan,
		isFreezeGuardInstalled,
		roomState: () => callService.media.roomState,
		lastResumeAt: () => lastResumeAt,
		getCallStats: () => callService.media.stats,
		formatCallStats: () => formatCallStats(callService.media.stats),
		build: BUILD_ID,
		deviceId: getDeviceId
	}
});
