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
	members: number;
};

/** Whoever sees a team is in it, so there is always one. */
async function countMembers(id: number, fetchMembers: typeof fetchTeamMembers): Promise<number> {
	try {
		return (await fetchMembers(id)).member_count || 1;
	} catch (error) {
		console.error(`Error fetching members for team ${id}:`, error);
		return 1;
	}
}

/** The user's teams as the page shows them, each with the number of its members. */
export class TeamCards {
	search = $state('');
	#teams = new OptimisticList<Team>();
	#cards: Latest<TeamCard[], [Team[]]>;

	constructor(fetchMembers = fetchTeamMembers) {
		this.#cards = new Latest(
			(teams: Team[]) =>
				Promise.all(
					teams.map(async ({ id, name, description, logo_url, meeting_count }) => ({
						id,
						name: name ?? '',
						description: description || 'No description available',
						logo_url: logo_url ?? null,
						meetings: meeting_count ?? 0,
						members: await countMembers(id, fetchMembers)
					}))
				),
			[]
		);
	}

	get teams() {
		return this.#teams.shown;
	}
	get building() {
		return this.#cards.loading;
	}

	readonly shown = $derived.by(() => {
		const cards = this.#cards.data!;
		if (!this.search.trim()) return cards;
		const wanted = this.search.toLowerCase();
		return cards.filter(({ name, description }) =>
			[name, description].some((text) => text.toLowerCase().includes(wanted))
		);
	});

	show(teams: Team[]) {
		this.#teams.saved = teams;
		this.#build();
	}

	add(team: Team) {
		this.#teams.add(team);
		this.#build();
	}

	/** For a request after which `show` is called: its teams may be older than one made meanwhile. */
	reload(request: () => Promise<void>): Promise<void> {
		return this.#teams.load(request);
	}

	#build() {
		if (this.teams.length) void this.#cards.load(this.teams);
		else this.#cards.cancel([]);
	}
}
