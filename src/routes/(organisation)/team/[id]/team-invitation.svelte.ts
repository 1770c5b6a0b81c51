import type { TeamRole } from '#lib/organisation/team.ts';
import type { TeamPage } from './team-page.svelte.ts';

/** The form that invites somebody by mail. */
export class TeamInvitation {
	open = $state(false);
	address = $state('');
	role = $state<TeamRole>('Member');
	lastInvited = $state('');
	#page: TeamPage;

	constructor(page: TeamPage) {
		this.#page = page;
	}

	show = () => {
		this.#page.resetActions();
		this.open = true;
	};

	cancel = () => {
		this.#page.resetActions();
		this.open = false;
		this.address = '';
	};

	send = async () => {
		const { id, actions, requests } = this.#page;
		const address = this.address.trim();
		if (!address) return actions.invitation.fail('Enter the email address to invite.');
		const sent = await this.#page.attempt(
			'invitation',
			'Could not send that invitation.',
			async () => void (await requests.sendTeamInvitation(id, address, this.role))
		);
		if (!sent) return;
		this.lastInvited = address;
		this.address = '';
		this.open = false;
		await this.#page.refreshMembers();
	};
}
