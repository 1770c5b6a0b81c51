import { ApiError, messageOf, refusalText } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { logoFault } from '#lib/organisation/team-logo.ts';
import * as teamRequests from '#lib/organisation/team-requests.ts';
import type { Team } from '#lib/organisation/team.ts';
import { MemberInvitation } from './member-invitation.svelte.ts';

const logoAlerts = {
	'no image': 'Please choose an image file.',
	'too large': 'That image is too large. Please choose one under 5 MB.'
};

/** A new team, from its name to its first members. Each button that starts one has its own. */
export class CreateTeamControl {
	/** The dialog that is open */
	dialog = $state<'create' | 'success' | 'add member'>();
	name = $state('');
	description = $state('');
	logo = $state.raw<File>();
	/** The chosen logo as an address */
	preview = $state<string>();
	creating = $state(false);
	/** The team just created */
	team = $state.raw<Team>();
	/** How others come into that team */
	invitation = $state.raw<MemberInvitation>();
	#onteamcreated: (team: Team) => void;
	#requests: Pick<typeof teamRequests, 'createTeam' | 'uploadTeamLogo'>;

	constructor(
		onteamcreated: (team: Team) => void,
		requests: Pick<typeof teamRequests, 'createTeam' | 'uploadTeamLogo'> = teamRequests
	) {
		this.#onteamcreated = onteamcreated;
		this.#requests = requests;
	}

	get canCreate() {
		return !!this.name.trim() && !this.creating;
	}

	/** Answers whether the file was taken. */
	chooseLogo(file: File): boolean {
		const fault = logoFault(file);
		if (fault) {
			alert(logoAlerts[fault]);
			return false;
		}
		this.logo = file;
		this.preview = undefined;
		const reader = new FileReader();
		reader.onload = () => {
			if (this.logo === file) this.preview = reader.result as string;
		};
		reader.readAsDataURL(file);
		return true;
	}

	removeLogo() {
		this.logo = undefined;
		this.preview = undefined;
	}

	async create(organization: Promise<number | undefined>): Promise<void> {
		if (!this.canCreate) return;
		const { signInId } = authStore;
		this.creating = true;
		try {
			const organization_id = await organization;
			if (signInId !== authStore.signInId) return;
			if (!organization_id) {
				alert('Unable to create team. User organization information not found.');
				return;
			}
			const name = this.name.trim();
			const description = this.description.trim() || undefined;
			const created = await this.#requests.createTeam({ name, description, organization_id });
			const team = this.logo ? await this.#withLogo(created, name, this.logo) : created;
			if (signInId === authStore.signInId) this.#succeed(team);
		} catch (failure) {
			if (signInId === authStore.signInId) alert(`Failed to create team: ${reasonOf(failure)}`);
		} finally {
			this.creating = false;
		}
	}

	addMembers() {
		this.invitation = new MemberInvitation(this.team!.id);
		void this.invitation.loadLink();
		this.dialog = 'add member';
	}

	/** The team is there, whatever becomes of its logo. */
	async #withLogo(team: Team, name: string, logo: File): Promise<Team> {
		try {
			return await this.#requests.uploadTeamLogo(team.id, logo);
		} catch (failure) {
			const reason = messageOf(failure, 'unknown error');
			alert(
				`${name} was created, but the logo could not be uploaded: ${reason}\nYou can add it from the team's settings.`
			);
			return team;
		}
	}

	#succeed(team: Team) {
		this.team = team;
		this.dialog = 'success';
		this.name = '';
		this.description = '';
		this.removeLogo();
		this.#onteamcreated(team);
	}
}

/** Only an answer that explains itself is worth quoting. */
const reasonOf = (failure: unknown) =>
	(failure instanceof ApiError && failure.message.includes('{') && refusalText(failure.body)) ||
	'Please try again.';
