import { ApiError, ConnectionError, messageOf, refusalText } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import { makeOnce } from '#lib/make-once.ts';
import { logoFault } from '#lib/organisation/team-logo.ts';
import * as teamRequests from '#lib/organisation/team-requests.ts';
import type { Team } from '#lib/organisation/team.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import { MemberInvitation, nobody } from './member-invitation.svelte.ts';

const logoAlerts = {
	'no image': 'Please choose an image file.',
	'too large': 'That image is too large. Please choose one under 5 MB.'
};

type Requests = Pick<typeof teamRequests, 'createTeam' | 'uploadTeamLogo' | 'readTeams'>;

/**
 * A new team, from its name to its first members. Each button that starts one has its own, which is
 * to be made together with its component.
 */
export class CreateTeamControl {
	readonly form: UnsentForm<{ name: string; description: string }>;
	logo = $state.raw<File>();
	/** The chosen logo as an address */
	preview = $state<string>();
	/** The team just created */
	team = $state.raw<Team>();
	/** How others come into that team, once somebody asks for it */
	invitation = $state.raw<MemberInvitation>();
	#invitee: UnsentForm<typeof nobody>;
	#onteamcreated: (team: Team) => void;
	#requests: Requests;
	#create: Requests['createTeam'];

	constructor(
		name: string,
		onteamcreated: (team: Team) => void,
		requests: Requests = teamRequests
	) {
		this.form = new UnsentForm(`unsent_team_${name}`, { name: '', description: '' });
		this.#invitee = new UnsentForm(`unsent_invitee_${name}`, nobody);
		this.#onteamcreated = onteamcreated;
		this.#requests = requests;
		this.#create = makeOnce('team', requests.createTeam, async ({ name, description }) =>
			(await requests.readTeams()).find(
				(team) => team.name === name && (team.description || undefined) === description
			)
		);
		const { open, fields } = this.#invitee;
		if (open && fields.teamId) this.#invite(fields.teamId);
	}

	/** The dialog that is open */
	get dialog(): 'create' | 'success' | 'add member' | undefined {
		if (this.form.open) return 'create';
		if (this.invitation) return 'add member';
		return this.team && 'success';
	}
	get creating() {
		return this.form.saving.busy;
	}
	get canCreate() {
		return !!this.form.fields.name.trim() && !this.creating;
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

	/** Answers whether the team is there. */
	async create(organization: Promise<number | undefined>): Promise<boolean> {
		if (!this.canCreate) return false;
		const { signInId } = authStore;
		const say = (text: string) => signInId === authStore.signInId && alert(text);
		const team = await this.form.send(async (fields) => {
			try {
				const organization_id = await organization;
				if (signInId !== authStore.signInId) return;
				if (organization_id) return await this.#make(fields, organization_id);
				say('Unable to create team. User organization information not found.');
			} catch (failure) {
				say(`Failed to create team: ${reasonOf(failure)}`);
			}
		});
		if (!team || signInId !== authStore.signInId) return false;
		this.team = team;
		this.removeLogo();
		this.#onteamcreated(team);
		return true;
	}

	addMembers() {
		const teamId = this.team!.id;
		this.#invitee.edit({ ...nobody, teamId });
		this.#invite(teamId);
	}

	/** Closes whatever follows the form. */
	finish() {
		this.#invitee.discard();
		this.invitation = undefined;
		this.team = undefined;
	}

	#invite(teamId: number) {
		this.invitation = new MemberInvitation(teamId, this.#invitee);
		void this.invitation.loadLink();
	}

	async #make(fields: { name: string; description: string }, organization_id: number) {
		const name = fields.name.trim();
		const description = fields.description.trim() || undefined;
		const team = await this.#create({ name, description, organization_id });
		return this.logo ? this.#withLogo(team, name, this.logo) : team;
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
}

/** Only an answer that explains itself is worth quoting. */
function reasonOf(failure: unknown): string {
	if (failure instanceof ConnectionError) return failure.message;
	const explains = failure instanceof ApiError && failure.message.includes('{');
	return (explains && refusalText(failure.body)) || 'Please try again.';
}
