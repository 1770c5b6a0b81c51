import { aside } from '#lib/api/aside.ts';
import { Latest } from '#lib/latest.svelte.ts';
import { fetchTeamMembers } from '#lib/organisation/team-requests.ts';
import type { Team } from '#lib/organisation/team.ts';
import { OptimisticList } from '#lib/optimistic.svelte.ts';

export type TeamCard = {
	id: number;
	name: string;
	description: string;
	logo_url: string | null;
	meetings: number;
	/** None when they couldn't be read */
	members?: number;
};

/** The user's teams as the page shows them, each with the number of its members. */
export class TeamCards {
	search = $state('');
	/** What the latest load failed with; what came before stays */
	error = $state.raw<unknown>();
	#teams = new OptimisticList<Team>();
	#cards: Latest<TeamCard[], [Team[]]>;
	/** The latest, while it is under way */
	#request = $state.raw<Promise<Team[]>>();

	constructor(fetchMembers = fetchTeamMembers) {
		// Whoever sees a team is in it, so there is always one
		const countMembers = async (id: number) => (await fetchMembers(id)).member_count || 1;
		this.#cards = new Latest(
			(teams: Team[]) =>
				Promise.all(
					teams.map(async ({ id, name, description, logo_url, meeting_count }) => ({
						id,
						name: name ?? '',
						description: description || 'No description available',
						logo_url: logo_url ?? null,
						meetings: meeting_count ?? 0,
						members: await aside(countMembers(id), undefined)
					}))
				),
			[]
		);
	}

	get teams() {
		return this.#teams.shown;
	}
	get building() {
		return !!this.#request || this.#cards.loading;
	}

	readonly shown = $derived.by(() => {
		const cards = this.#cards.data!;
		if (!this.search.trim()) return cards;
		const wanted = this.search.toLowerCase();
		return cards.filter(({ name, description }) =>
			[name, description].some((text) => text.toLowerCase().includes(wanted))
		);
	});

	/** What arrives may be older than a team made meanwhile, which stays. */
	async load(request: Promise<Team[]>) {
		this.#request = request;
		let error: unknown;
		try {
			await this.#teams.load(async () => {
				const teams = await request;
				if (request === this.#request) this.#teams.saved = teams;
			});
		} catch (failure) {
			error = failure;
		}
		if (request !== this.#request) return;
		this.#request = undefined;
		this.error = error;
		if (!error) this.#build();
	}

	add(team: Team) {
		this.#teams.add(team);
		this.#build();
	}

	#build() {
		if (this.teams.length) void this.#cards.load(this.teams);
		else this.#cards.cancel([]);
	}
}
