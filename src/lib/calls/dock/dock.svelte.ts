import { messageOf } from '../../api/refusal.ts';
import { callElapsedSeconds, formatClock, notReachableNoticeDue, type Call } from '../call.ts';
import { CallSignallingError, type CallService } from '../call-service.svelte.ts';
import { ring } from '../ring.svelte.ts';

const CONTROLS_AUTO_HIDE_MS = 3000;
const PICKED_UP_HERE_MS = 3000;

/** What the call's screens show and do beyond the call itself. */
export class DockState {
	/** An answer, a retry or a takeover is under way. Ending is possible all the same. */
	busy = $state(false);
	minimised = $state(false);
	controlsHidden = $state(false);
	#service: CallService;
	/** Calls that the phone's own call screen is ringing for */
	#nativeRings: () => ReadonlySet<number>;
	#now = $state(Date.now());
	#ticks = $state(0);
	#pickedUpAt = $state(0);
	#ringbackSince = $state<number | null>(null);
	#dismissedOffer = $state<number | null>(null);
	#hideTimer: ReturnType<typeof setTimeout> | undefined;

	// Derived, so that news of the call restarts no clock that it doesn't concern
	readonly isAccepted = $derived.by(() => this.#call?.status === 'accepted');
	readonly isOutgoing = $derived.by(() => this.#call?.status === 'ringing' && this.#call.is_caller);
	readonly mayHideControls = $derived.by(() => {
		const { connected, remote } = this.#service.media;
		return this.inCall && !this.minimised && connected && remote.videoLive;
	});

	constructor(service: CallService, nativeRings: () => ReadonlySet<number>) {
		this.#service = service;
		this.#nativeRings = nativeRings;
	}

	get #call() {
		return this.#service.activeCall;
	}
	get isRingingNatively() {
		return this.#call?.status === 'ringing' && this.#nativeRings().has(this.#call.id);
	}
	get isIncoming() {
		return this.#service.isRinging;
	}
	get mediaFailed() {
		return this.#service.giveUp.state.mediaFailed;
	}
	get #isFine() {
		return !this.mediaFailed && !this.#service.callError;
	}
	get inCall() {
		return this.isAccepted && this.#isFine;
	}
	get showsRing() {
		return this.#call?.status === 'ringing' && this.#isFine && !this.isRingingNatively;
	}

	/** "1:05", or what the call is doing instead of running. */
	get status(): string {
		const { connected } = this.#service.media;
		if (connected)
			return this.#now - this.#pickedUpAt < PICKED_UP_HERE_MS ? 'Picked up here' : this.clock;
		return this.#service.reconnecting ? 'Reconnecting…' : 'Connecting…';
	}
	get clock(): string {
		return formatClock(callElapsedSeconds(this.#call?.answered_at, this.#now) ?? this.#ticks);
	}
	get showsNotReachable() {
		return this.#ringbackSince !== null && notReachableNoticeDue(this.#now - this.#ringbackSince);
	}

	/** A call to continue here: another device's, or the one this page had before a reload. */
	get offer(): { call: Call; mine: boolean } | null {
		const { liveElsewhere, resumeOffer } = this.#service.incoming;
		const open = (call: Call | null) => call && call.id !== this.#dismissedOffer;
		if (open(liveElsewhere)) return { call: liveElsewhere!, mine: false };
		return open(resumeOffer) ? { call: resumeOffer!, mine: true } : null;
	}

	dismissOffer = () => (this.#dismissedOffer = this.offer?.call.id ?? null);

	/** To be called while a component is made: from then on the ring and the clocks follow the call. */
	follow() {
		$effect(() => {
			if (this.isRingingNatively || !this.#call || this.isAccepted) ring.stop();
			else ring.start(this.isIncoming ? 'incoming' : 'ringback');
		});
		$effect(() => {
			if (this.isAccepted) return this.#count(1000);
			this.minimised = false;
		});
		$effect(() => {
			if (!this.isOutgoing || !this.#service.calleeNotReachable) return;
			this.#ringbackSince = Date.now();
			const stop = this.#count(500);
			return () => {
				stop();
				this.#ringbackSince = null;
			};
		});
		$effect(() => {
			void this.mayHideControls;
			this.showControls();
		});
		$effect(() => () => {
			ring.stop();
			clearTimeout(this.#hideTimer);
		});
	}

	#count(ms: number): () => void {
		this.#ticks = 0;
		this.#now = Date.now();
		const timer = setInterval(() => {
			this.#now = Date.now();
			this.#ticks++;
		}, ms);
		return () => clearInterval(timer);
	}

	/** Shows the controls, which over a running picture go away by themselves. */
	showControls = () => {
		clearTimeout(this.#hideTimer);
		this.controlsHidden = false;
		if (this.mayHideControls)
			this.#hideTimer = setTimeout(() => (this.controlsHidden = true), CONTROLS_AUTO_HIDE_MS);
	};

	toggleControls = () => {
		if (this.controlsHidden) return this.showControls();
		clearTimeout(this.#hideTimer);
		this.controlsHidden = true;
	};

	restore = () => {
		this.minimised = false;
		this.showControls();
	};

	async #during(action: () => Promise<void>) {
		if (this.busy) return;
		this.busy = true;
		try {
			await action();
		} finally {
			this.busy = false;
		}
	}

	/** Answers, or tries once more to get sound into a call that has none here. */
	answer = () =>
		this.#during(async () => {
			const call = this.#call;
			if (!call) return;
			ring.retry();
			try {
				await this.#service.retryMedia();
			} catch (error) {
				// Ended meanwhile: its troubles are over
				if (this.#call?.id !== call.id) return;
				this.#service.callError ??= messageOf(error, 'Could not answer');
				if (error instanceof CallSignallingError) await this.#service.hangUp();
			}
		});

	continueHere = (id: number, mine: boolean) =>
		this.#during(async () => {
			try {
				await this.#service.transferCallHere(id, mine ? 'reconnect' : 'handoff');
				this.#pickedUpAt = this.#now = Date.now();
			} catch (error) {
				this.#service.callError ??= messageOf(error, 'Could not continue that call here.');
			}
		});
}
