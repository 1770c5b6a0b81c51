import { clearTimelineCache } from '#lib/meetings/timeline-cache.ts';
import { createSaveState } from '#lib/ui/save-state.svelte.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';
import { changeMeeting } from '../requests.ts';

/** Saves the details of a meeting as they stand. */
export class MeetingSettings {
	readonly saving = createSaveState();
	#meeting: OpenMeeting;

	constructor(meeting: OpenMeeting) {
		this.#meeting = meeting;
	}

	async save() {
		if (this.saving.busy) return;
		const { id, details } = this.#meeting;
		const change = details.toChange();
		this.saving.start();
		try {
			await changeMeeting(id, change);
		} catch (error) {
			console.error('Error saving changes:', error);
			this.saving.fail('Could not save the meeting settings.');
			return;
		}
		details.markSaved(change);
		clearTimelineCache();
		void this.#meeting.refreshAfterChange();
		this.saving.succeed();
	}
}
