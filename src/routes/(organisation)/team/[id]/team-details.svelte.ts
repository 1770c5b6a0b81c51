import { resolveMediaUrl } from '#lib/api/addresses.ts';
import { logoFault } from '#lib/organisation/team-logo.ts';
import type { Team } from '#lib/organisation/team.ts';
import type { TeamPage } from './team-page.svelte.ts';

const logoFaults = {
	'no image': 'That file is not an image. Choose a PNG, JPG or SVG.',
	'too large': 'That image is larger than 5 MB. Choose a smaller one.'
};

/** The form for what everybody on the team sees of it. */
export class TeamDetails {
	editing = $state(false);
	name = $state('');
	description = $state('');
	logoUrl = $state('');
	logoSavedLabel = $state('Saved');
	#page: TeamPage;

	constructor(page: TeamPage) {
		this.#page = page;
	}

	readonly preview = $derived.by(() =>
		resolveMediaUrl((this.editing && this.logoUrl) || this.#page.team?.logo_url)
	);

	/** Takes over what the team has become, but for the texts that somebody is changing. */
	refill() {
		const { team } = this.#page;
		this.logoUrl = team?.logo_url ?? '';
		if (this.editing) return;
		this.name = team?.name ?? '';
		this.description = team?.description ?? '';
	}

	edit = () => {
		this.#page.resetActions();
		this.editing = true;
	};

	cancel = () => {
		this.#page.resetActions();
		this.editing = false;
		this.refill();
	};

	save = async () => {
		const { id, team, actions, requests } = this.#page;
		const name = this.name.trim();
		if (!team || !name) {
			actions.details.fail('A team needs a name before it can be saved.');
			return;
		}
		const values = {
			name,
			description: this.description.trim() || undefined,
			logo_url: this.logoUrl.trim() || undefined
		};
		await this.#page.attempt('details', 'Could not save the team details.', async () => {
			const answer = await requests.updateTeam(id, values);
			this.editing = false;
			this.#update({ ...values, ...answer });
		});
	};

	uploadLogo = async (file: File) => {
		const { id, team, actions, requests } = this.#page;
		if (!team) return;
		const fault = logoFault(file);
		if (fault) return actions.logo.fail(logoFaults[fault]);
		await this.#page.attempt('logo', 'Could not upload the logo.', async () => {
			this.#update(await requests.uploadTeamLogo(id, file));
			this.logoSavedLabel = 'Logo updated';
		});
	};

	removeLogo = async () => {
		const { id, team, requests } = this.#page;
		if (!team) return;
		await this.#page.attempt('logo', 'Could not remove the logo.', async () => {
			this.#update({ ...(await requests.removeTeamLogo(id)), logo_url: null });
			this.logoSavedLabel = 'Logo removed';
		});
	};

	#update(changes: Partial<Team>) {
		this.#page.update(changes);
		this.refill();
	}
}
