import { isMissing } from '#lib/api/refusal.ts';
import { authStore } from '#lib/auth/auth-state.svelte.ts';
import type { TeamMember } from '#lib/organisation/team.ts';
import type { TeamPage } from './team-page.svelte.ts';

export const memberLabel = ({ username, email, id }: TeamMember) =>
	username || email || `User ${id}`;

export const isMe = ({ id }: TeamMember) =>
	String(id) === String(authStore.user?.id ?? authStore.userId);

export class MemberRemoval {
	/** Who is asked about */
	pending = $state.raw<TeamMember>();
	lastRemoved = $state('');
	/** Kept for another try after the question was closed */
	#attempted?: TeamMember;
	#page: TeamPage;
	#onleft: () => void;

	/** `onleft` is for whoever has removed themselves. */
	constructor(page: TeamPage, onleft: () => void) {
		this.#page = page;
		this.#onleft = onleft;
	}

	/** Answers whether it was done. */
	remove = async (): Promise<boolean> => {
		const { id, members, requests } = this.#page;
		const member = this.pending ?? this.#attempted;
		if (!member) return false;
		const label = memberLabel(member);
		const isRepeated = member.id === this.#attempted?.id;
		this.#attempted = member;
		const removed = await this.#page.attempt(
			'removal',
			`Could not remove ${label} from the team.`,
			async () => {
				try {
					await requests.removeTeamMember(id, member.id);
				} catch (failure) {
					// The first try may have worked, with its answer lost on the way
					const isGone = isMissing(failure);
					if (!(isGone && isRepeated)) throw failure;
				}
			}
		);
		if (!removed) return false;
		this.lastRemoved = label;
		this.pending = undefined;
		this.#attempted = undefined;
		if (isMe(member)) {
			this.#onleft();
			return true;
		}
		// Gone at once, also when the new list can't be read
		members.data = members.data?.filter((other) => other.id !== member.id);
		void members.load();
		return true;
	};
}
