import {
	getCallIdentity,
	setCallIdentity,
	type CallIdentity,
	type CallIdentityPick
} from '#lib/calls/identity/call-identity.ts';
import { messageOf } from '#lib/api/refusal.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';

function headingOf({ team_name, contact_name, display_name }: CallIdentity): string {
	if (team_name) return `Shared with ${team_name}`;
	const name = contact_name || display_name;
	return name ? `Call with ${name}` : 'Who was this call with?';
}

function accessOf({ shared_user_id, team_id, contact_id }: CallIdentity): string {
	if (shared_user_id) return 'They have access to this call on Quillora.';
	if (team_id) return 'Everyone in the team has access to this call.';
	if (contact_id) return 'Saved to this call. They are not on Quillora, so nobody else can see it.';
	return 'Just a name. Not linked to a contact, so nothing is shared.';
}

/** Whom a recorded call was with, which also decides who else may hear it. */
export class CallPartner {
	#identity = $state.raw<CallIdentity | null>(null);
	editing = $state(false);
	saving = $state(false);
	error = $state('');
	#meeting: OpenMeeting;

	constructor(meeting: OpenMeeting) {
		this.#meeting = meeting;
	}

	/** Only for meetings that are recorded calls */
	get identity() {
		return this.#identity?.applicable ? this.#identity : null;
	}
	readonly heading = $derived(this.#identity ? headingOf(this.#identity) : '');
	readonly access = $derived(this.#identity ? accessOf(this.#identity) : '');

	async load() {
		this.#identity = await getCallIdentity(this.#meeting.id);
	}

	pick = async (pick: CallIdentityPick): Promise<void> => {
		if (this.saving) return;
		this.saving = true;
		this.error = '';
		try {
			this.#identity = await setCallIdentity(this.#meeting.id, pick);
			this.editing = false;
			const { meeting_name } = this.#identity;
			this.#meeting.apply(meeting_name ? { name: meeting_name } : {});
		} catch (error) {
			this.error = messageOf(error, 'Could not save that');
		} finally {
			this.saving = false;
		}
	};
}
