import { PRODUCT_DOMAIN } from '$app/env/public';
import { copyText } from '#lib/clipboard.ts';
import * as teamRequests from '#lib/organisation/team-requests.ts';
import type { InvitationReceipt, TeamRole } from '#lib/organisation/team.ts';
import { createSaveState } from '#lib/ui/save-state.svelte.ts';

const DONE_MS = 3000;

export const isEmailAddress = (text: string) => /^\S+@\S+\.\S+$/.test(text);

function outcomeOf({ email_status, user_existed }: InvitationReceipt): string {
	if (email_status !== 'sent')
		return 'Email could not be sent, but the invitation link is available for copying.';
	return user_existed ? 'Welcome email sent successfully.' : 'Invitation email sent successfully.';
}

/** The ways for others into a team that was just created: by mail and by link. */
export class MemberInvitation {
	email = $state('');
	role = $state<TeamRole>('Member');
	/** Empty until it is loaded */
	link = $state('');
	sending = createSaveState();
	copying = createSaveState();
	#teamId: number;
	#requests: Pick<typeof teamRequests, 'sendTeamInvitation' | 'getTeamInvitationLink'>;

	constructor(
		teamId: number,
		requests: Pick<
			typeof teamRequests,
			'sendTeamInvitation' | 'getTeamInvitationLink'
		> = teamRequests
	) {
		this.#teamId = teamId;
		this.#requests = requests;
	}

	async loadLink(): Promise<void> {
		const answer = await this.#requests.getTeamInvitationLink(this.#teamId).catch(() => null);
		this.link = answer?.invitation_link || `${PRODUCT_DOMAIN}/teams/${this.#teamId}/join`;
	}

	async copyLink(): Promise<boolean> {
		const copied = await copyText(this.link);
		if (copied) this.copying.succeed(DONE_MS);
		return copied;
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
