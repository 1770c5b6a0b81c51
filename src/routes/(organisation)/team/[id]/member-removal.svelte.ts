import type { TeamMember } from '#lib/organisation/team.ts';
import type { TeamPage } from './team-page.svelte.ts';

export const memberLabel = ({ username, email, id }: TeamMember) =>
	username || email || `User ${id}`;

export class MemberRemoval {
	/** Who is asked about */
	pending = $state.raw<TeamMember>();
	lastRemoved = $state('');
	/** Kept for another try after the question was closed */
	#attempted?: TeamMember;
	#page: TeamPage;

	constructor(page: TeamPage) {
		this.#page = page;
	}

	/** Answers whether it was done. */
	remove = async (): Promise<boolean> => {
		const { id, requests } = this.#page;
		const member = this.pending ?? this.#attempted;
		if (!member) return false;
		const label = memberLabel(member);
		this.#attempted = member;
		const removed = await this.#page.attempt(
			'removal',
			`Could not remove ${label} from the team.`,
			async () => void (await requests.removeTeamMember(id, member.id))
		);
		if (!removed) return false;
		this.lastRemoved = label;
		this.pending = undefined;
		this.#attempted = undefined;
		void this.#page.refreshMembers(member);
		return true;
	};
}
