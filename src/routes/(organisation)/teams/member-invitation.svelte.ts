import { PRODUCT_DOMAIN } from '$app/env/public';
import { isEmailAddress } from '#lib/email-address.ts';
import { DONE_MS, Invitation, type Invitee } from '#lib/organisation/invitation.svelte.ts';
import * as teamRequests from '#lib/organisation/team-requests.ts';
import type { InvitationReceipt } from '#lib/organisation/team.ts';
import type { UnsentForm } from '#lib/unsent-form.svelte.ts';

/** With the team, so that the dialog can come back after a reload */
export type TeamInvitee = Invitee & { teamId: number };
export const nobody: TeamInvitee = { teamId: 0, email: '', role: 'Member' };

function outcomeOf({ email_status, user_existed }: InvitationReceipt): string {
	if (email_status !== 'sent')
		return 'Email could not be sent, but the invitation link is available for copying.';
	return user_existed ? 'Welcome email sent successfully.' : 'Invitation email sent successfully.';
}

/** Brings others into a team that was just created. */
export class MemberInvitation extends Invitation {
	readonly teamId: number;
	#form: UnsentForm<TeamInvitee>;

	constructor(teamId: number, form: UnsentForm<TeamInvitee>) {
		super();
		this.teamId = teamId;
		this.#form = form;
	}

	get fields() {
		return this.#form.fields;
	}
	get sending() {
		return this.#form.saving;
	}

	async loadLink(): Promise<void> {
		const answer = await teamRequests.getTeamInvitationLink(this.teamId).catch(() => null);
		this.link = answer?.invitation_link || `${PRODUCT_DOMAIN}/teams/${this.teamId}/join`;
	}

	async send(): Promise<void> {
		const form = this.#form;
		if (form.saving.busy) return;
		if (!isEmailAddress(form.fields.email)) {
			alert('Please enter a valid email address.');
			return;
		}
		const { role } = form.fields;
		const receipt = await form.send(({ email, role }) =>
			teamRequests.sendTeamInvitation(this.teamId, email, role).catch(() => undefined)
		);
		if (!receipt) {
			alert('Failed to send invitation. Please try again.');
			return;
		}
		form.saving.succeed(DONE_MS);
		if (!form.fields.email) form.edit({ ...nobody, teamId: this.teamId, role });
		alert([receipt.message, outcomeOf(receipt)].filter(Boolean).join('\n'));
	}
}
