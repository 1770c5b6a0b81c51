import { tidied } from '../api/list.ts';
import { poll } from '../poll.ts';
import { isActiveElsewhere, type Call } from './call.ts';
import { isUnsupported, type CallRequests } from './call-requests.ts';
import { getDeviceId } from './device.ts';
import { isCallInOtherTab } from './other-tabs.ts';
import { resumeDecision, takeResumeRecord } from './connection/resume.ts';

const INTERVAL_MS = 4000;
export const UNSUPPORTED_BACKOFF_MS = 60_000;

/** What the call service lends to the search for calls. */
type Host = {
	/** A call is up, or about to be */
	isOccupied: () => boolean;
	/** Answers later whether anything has happened to this page's calls since */
	watchChanges: () => () => boolean;
	ring: (call: Call) => void;
	resume: (call: Call) => Promise<boolean>;
};

/** Finds the calls that this page doesn't have yet: ringing, on another device, or from before a reload. */
export class IncomingCalls {
	/** A call of this user that another device carries */
	liveElsewhere = $state.raw<Call | null>(null);
	/** The call that this tab had before a reload, for the user to take back */
	resumeOffer = $state.raw<Call | null>(null);
	/** What rings for this user, the call that is up here included */
	ringing = $state.raw<Call[]>([]);
	#requests: CallRequests;
	#host: Host;
	#stop: (() => void) | undefined;
	#liveUnsupportedAt = -Infinity;

	constructor(requests: CallRequests, host: Host) {
		this.#requests = requests;
		this.#host = host;
	}

	start = (intervalMs = INTERVAL_MS) => {
		if (this.#stop) return;
		void this.resumeAfterReload();
		this.#stop = poll(() => this.#look(), intervalMs);
	};

	stop = () => {
		this.#stop?.();
		this.#stop = undefined;
		this.ringing = [];
		this.clearOffers();
	};

	clearOffers() {
		this.liveElsewhere = this.resumeOffer = null;
	}

	async #look() {
		const hasChanged = this.#host.watchChanges();
		const isOccupied = this.#host.isOccupied();
		if (isOccupied || (await isCallInOtherTab())) {
			this.clearOffers();
			// Only the tab with the call says who else calls
			this.ringing = isOccupied ? await this.#requests.incoming() : [];
			return;
		}
		await Promise.all([
			this.#lookElsewhere(hasChanged),
			this.#requests.incoming().then((calls) => {
				this.ringing = calls;
				if (calls[0] && !hasChanged()) this.#host.ring(calls[0]);
			})
		]);
	}

	async #lookElsewhere(hasChanged: () => boolean) {
		if (Date.now() - this.#liveUnsupportedAt < UNSUPPORTED_BACKOFF_MS) return;
		const response = await this.#requests.live();
		if (isUnsupported(response)) {
			this.#liveUnsupportedAt = Date.now();
			this.liveElsewhere = null;
		}
		if (!response.ok) return;
		const calls: Call[] = tidied(await response.json());
		if (!hasChanged())
			this.liveElsewhere = calls.find((call) => isActiveElsewhere(call, getDeviceId())) ?? null;
	}

	/** A push or the phone's own screen announced a call; one that no longer rings is nobody's. */
	announced = async (id: number): Promise<void> => {
		if (this.#host.isOccupied()) return;
		const hasChanged = this.#host.watchChanges();
		const call = await this.#requests.read(id).catch(() => null);
		if (call?.status === 'ringing' && !call.is_caller && !hasChanged()) this.#host.ring(call);
	};

	resumeAfterReload = async (): Promise<'none' | 'offered' | 'resumed'> => {
		const record = takeResumeRecord();
		if (!record || this.#host.isOccupied()) return 'none';
		const hasChanged = this.#host.watchChanges();
		const calls: Call[] = await this.#requests
			.live()
			.then(async (response) => (response.ok ? tidied(await response.json()) : []))
			.catch(() => []);
		const call = calls.find(({ id }) => id === record.callId);
		const decision = resumeDecision(record, call, getDeviceId());
		if (!call || decision === 'ignore' || hasChanged()) return 'none';
		if (decision === 'resume') return (await this.#host.resume(call)) ? 'resumed' : 'none';
		this.resumeOffer = call;
		return 'offered';
	};
}
