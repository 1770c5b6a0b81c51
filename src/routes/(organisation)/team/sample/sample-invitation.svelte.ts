import { isEmailAddress } from '#lib/email-address.ts';
import { DONE_MS, Invitation } from '#lib/organisation/invitation.svelte.ts';

/** Shows how inviting goes; nobody gets a message. */
export class SampleInvitation extends Invitation {
	constructor(link: string) {
		super();
		this.link = link;
	}

	send() {
		if (isEmailAddress(this.email)) this.sending.succeed(DONE_MS);
	}
}
