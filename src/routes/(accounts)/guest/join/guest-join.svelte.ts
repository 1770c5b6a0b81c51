import { messageOf } from '#lib/api/refusal.ts';
import {
	getInvitePreview,
	joinLiveAsGuest,
	requestGuestToken,
	tokenFromInvite,
	type InvitePreview
} from '#lib/calls/live/guest.ts';
import type { LiveRoomInvite } from '#lib/calls/live/live-room.ts';

const requests = { getInvitePreview, joinLiveAsGuest, requestGuestToken, tokenFromInvite };
const NO_INVITE = 'This invite link is missing a token. Please ask the host for a new link.';
const FAILED = 'Failed to join meeting';

type Typed = { readonly fields: { name: string; email: string } };

/** Somebody at the door of a live meeting, and the way in once there is one. */
export class GuestJoin {
	error = $state('');
	preview = $state.raw<InvitePreview | null>(null);
	loadingPreview = $state(false);
	busy = $state<'guest' | 'account' | null>(null);
	/** While it is held the live room is shown */
	invite = $state.raw<LiveRoomInvite | null>(null);
	#unused = false;
	#previewed = '';
	#token: () => string;
	#typed: Typed;
	#requests: typeof requests;
	#leaveFor: (address: string) => void;

	constructor(
		token: () => string,
		typed: Typed,
		send = requests,
		leaveFor = (address: string) => location.assign(address)
	) {
		this.#token = token;
		this.#typed = typed;
		this.#requests = send;
		this.#leaveFor = leaveFor;
	}

	get #name() {
		return this.#typed.fields.name.trim();
	}

	async loadPreview(token: string) {
		if (!token || token === this.#previewed) return;
		this.#previewed = token;
		this.loadingPreview = true;
		const isCurrent = () => token === this.#previewed;
		try {
			const preview = await this.#requests.getInvitePreview(token);
			if (isCurrent()) this.preview = preview;
		} catch (failure) {
			if (!isCurrent()) return;
			this.preview = null;
			this.error ||= messageOf(failure, 'Failed to load invite details');
		} finally {
			if (isCurrent()) this.loadingPreview = false;
		}
	}

	async #attempt(who: 'guest' | 'account', run: () => Promise<void>) {
		if (this.busy) return;
		this.error = '';
		this.busy = who;
		try {
			await run();
		} catch (failure) {
			this.error = messageOf(failure, FAILED);
			this.busy = null;
		}
	}

	joinAsGuest = async () => {
		const name = this.#name;
		if (!this.#token()) this.error = NO_INVITE;
		else if (!name) this.error = 'Please enter your name';
		else
			await this.#attempt('guest', async () => {
				const token = this.#token();
				const invite = await this.#requests.joinLiveAsGuest(token, name);
				if (!invite) {
					const guest = { name, email: this.#typed.fields.email.trim(), invite: token };
					return this.#leaveFor((await this.#requests.requestGuestToken(guest)).room_url);
				}
				this.#unused = true;
				this.invite = invite;
			});
	};

	joinAsSignedInUser = async () => {
		if (!this.#token()) this.error = NO_INVITE;
		else
			await this.#attempt('account', async () =>
				this.#leaveFor((await this.#requests.tokenFromInvite(this.#token())).room_url)
			);
	};

	/** The invite that the form got works once; each new attempt in the room gets its own. */
	requestInvite = async (): Promise<LiveRoomInvite> => {
		if (this.invite && this.#unused) {
			this.#unused = false;
			return this.invite;
		}
		const invite = await this.#requests.joinLiveAsGuest(this.#token(), this.#name);
		if (!invite) throw new Error('This meeting is no longer open for guests.');
		return invite;
	};

	/** Back at the form, which still holds what was typed. */
	comeBack = () => {
		this.invite = null;
		this.busy = null;
	};
}
