import { isEmailAddress } from '#lib/email-address.ts';
import { DONE_MS, Invitation, type Invitee } from '#lib/organisation/invitation.svelte.ts';
import { createSaveState } from '#lib/ui/messages/save-state.svelte.ts';

/** Shows how inviting goes; nobody gets a message. */
export class SampleInvitation extends Invitation {
	readonly fields = $state<Invitee>({ email: '', role: 'Member' });
	readonly sending = createSaveState();

	constructor(link: string) {
		super();
		this.link = link;
	}

	send() {
		if (isEmailAddress(this.fields.email)) this.sending.succeed(DONE_MS);
	}
}
