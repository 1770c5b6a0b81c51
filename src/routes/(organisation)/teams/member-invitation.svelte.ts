import { PRODUCT_DOMAIN } from '$app/env/public';
import { isEmailAddress } from '#lib/email-address.ts';
import { DONE_MS, Invitation } from '#lib/organisation/invitation.svelte.ts';
import * as teamRequests from '#lib/organisation/team-requests.ts';
import type { InvitationReceipt } from '#lib/organisation/team.ts';

function outcomeOf({ email_status, user_existed }: InvitationReceipt): string {
	if (email_status !== 'sent')
		return 'Email could not be sent, but the invitation link is available for copying.';
	return user_existed ? 'Welcome email sent successfully.' : 'Invitation email sent successfully.';
}

/** Brings others into a team that was just created. */
export class MemberInvitation extends Invitation {
	#teamId: number;
	#requests: Pick<typeof teamRequests, 'sendTeamInvitation' | 'getTeamInvitationLink'>;

	constructor(
		teamId: number,
		requests: Pick<
			typeof teamRequests,
			'sendTeamInvitation' | 'getTeamInvitationLink'
		> = teamRequests
	) {
		super();
		this.#teamId = teamId;
		this.#requests = requests;
	}

	async loadLink(): Promise<void> {
		const answer = await this.#requests.getTeamInvitationLink(this.#teamId).catch(() => null);
		this.link = answer?.invitation_link || `${PRODUCT_DOMAIN}/teams/${this.#teamId}/join`;
	}

	async send(): Promise<void> {
		if (this.sending.busy) return;
		if (!isEmailAddress(this.email)) {
			alert('Please enter a valid email address.');
			return;
		}
		this.sending.start();
		try {
			const receipt = await this.#requests.sendTeamInvitation(this.#teamId, this.email, this.role);
			alert([receipt.message, outcomeOf(receipt)].filter(Boolean).join('\n'));
			this.email = '';
			this.sending.succeed(DONE_MS);
		} catch {
			this.sending.reset();
			alert('Failed to send invitation. Please try again.');
		}
	}
}
