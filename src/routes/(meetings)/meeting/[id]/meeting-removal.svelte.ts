import { goto } from '$app/navigation';
import { apiClient } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import { messageOf, unlessMissing } from '#lib/api/refusal.ts';
import { hideMeetingForMe } from '#lib/meetings/meeting-requests.ts';
import { clearTimelineCache } from '#lib/meetings/timeline-cache.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import type { AskConfirm } from './confirm-request.ts';
import type { MeetingDetails } from './settings/meeting-details.svelte.ts';
import type { OpenMeeting } from './open-meeting.svelte.ts';

/** Takes a meeting away: from everybody, or from one's own lists. */
export class MeetingRemoval {
	/** Why it is still there */
	error = $state('');

	#meeting: OpenMeeting;
	#details: MeetingDetails;
	#askConfirm: AskConfirm;
	#deleting = false;

	constructor(meeting: OpenMeeting, details: MeetingDetails, askConfirm: AskConfirm) {
		this.#meeting = meeting;
		this.#details = details;
		this.#askConfirm = askConfirm;
	}

	confirmHide = () =>
		this.#askConfirm({
			title: 'Remove this meeting from your view?',
			body: 'It stays with the person who created it, and nobody is told. You can put it back from Hidden meetings on the timeline.',
			confirmLabel: 'Remove from my view',
			run: () => this.#hide()
		});

	confirmDelete = () =>
		this.#askConfirm({
			title: 'Delete this meeting?',
			body: `“${this.#details.shown.name}”, its recording, transcript, summary and action points are deleted for everyone. This cannot be undone.`,
			confirmLabel: 'Delete meeting',
			danger: true,
			run: this.delete
		});

	delete = async (): Promise<void> => {
		if (this.#deleting) return;
		this.#deleting = true;
		this.error = '';
		try {
			await unlessMissing(apiClient.delete(path`/api/v1/meetings/${this.#meeting.id}`));
			await this.#leave();
		} catch (error) {
			console.error('Error deleting meeting:', error);
			this.error = messageOf(error, 'Could not delete this meeting. Try again.');
		} finally {
			this.#deleting = false;
		}
	};

	async #hide() {
		try {
			await hideMeetingForMe(this.#meeting.id);
			await this.#leave();
		} catch (error) {
			console.error('Error hiding meeting:', error);
			toastStore.add(messageOf(error, 'Could not remove this meeting from your view.'), 'error');
		}
	}

	async #leave() {
		clearTimelineCache();
		// Whoever has left already stays where they are
		if (this.#meeting.isOpen) await goto('/meetings');
	}
}
