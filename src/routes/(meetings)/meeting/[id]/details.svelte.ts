import type { Meeting, MeetingChange } from '#lib/meetings/meeting.ts';
import { Draft } from './draft.svelte.ts';

/** What the owner can change of a meeting, as it is typed and chosen. */
export class MeetingDetails {
	readonly title: Draft<string>;
	readonly description: Draft<string>;
	readonly isShared: Draft<boolean>;
	/** The team it is shared with, or would be: going back to "Team" finds it again */
	readonly teamId: Draft<number | null>;

	constructor(meeting: Meeting) {
		const { title, description, team_id } = detailsOf(meeting);
		this.title = new Draft(title);
		this.description = new Draft(description);
		this.isShared = new Draft(team_id !== null);
		this.teamId = new Draft(team_id);
	}

	follow(meeting: Meeting) {
		const { title, description, team_id } = detailsOf(meeting);
		this.title.follow(title);
		this.description.follow(description);
		this.isShared.follow(team_id !== null);
		if (team_id !== null) this.teamId.follow(team_id);
	}

	toChange() {
		return {
			name: this.title.value,
			description: this.description.value,
			team_id: this.isShared.value ? this.teamId.value : null
		} satisfies MeetingChange;
	}

	markSaved({ name, description, team_id }: ReturnType<MeetingDetails['toChange']>) {
		this.title.markSaved(name);
		this.description.markSaved(description);
		this.isShared.markSaved(team_id !== null);
		if (team_id !== null) this.teamId.markSaved(team_id);
	}
}

const detailsOf = ({ name, description, team_id }: Meeting) => ({
	title: name || 'Meeting',
	description: description ?? '',
	team_id: team_id ?? null
});
