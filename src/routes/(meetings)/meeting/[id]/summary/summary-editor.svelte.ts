import DOMPurify from 'dompurify';
import { apiClient } from '#lib/api/json.ts';
import { path } from '#lib/api/path.ts';
import { artifactText } from '#lib/meetings/artifact-text.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';

/** The summary's markdown while somebody edits it, also during a look at another tab. */
export class SummaryEditor {
	isEditing = $state(false);
	text = $state('');
	loading = $state(false);
	saving = $state(false);

	#meeting: OpenMeeting;
	#client: Pick<typeof apiClient, 'get' | 'patch'>;

	constructor(meeting: OpenMeeting, client: Pick<typeof apiClient, 'get' | 'patch'> = apiClient) {
		this.#meeting = meeting;
		this.#client = client;
	}

	edit = async (): Promise<void> => {
		if (this.loading || this.isEditing) return;
		this.loading = true;
		this.text = await this.#readSource();
		this.loading = false;
		this.isEditing = true;
	};

	cancel = () => {
		this.isEditing = false;
	};

	/** The editor stays open with its text until the page shows the new summary. */
	save = async (): Promise<void> => {
		const summary = this.text.trim();
		if (!summary || this.saving) return;
		this.saving = true;
		try {
			await this.#client.patch(path`/api/v1/meetings/${this.#meeting.id}/summary`, { summary });
			const isShown = await this.#meeting.refreshAfterChange();
			this.isEditing = !isShown || this.text.trim() !== summary;
		} catch (error) {
			console.error('Error saving summary:', error);
		} finally {
			this.saving = false;
		}
	};

	async #readSource(): Promise<string> {
		const { id, record } = this.#meeting;
		try {
			const { markdown } = await this.#client.get<{ markdown?: string | null }>(
				path`/api/v1/meetings/${id}/summary/raw`
			);
			return markdown ?? '';
		} catch (error) {
			console.error('Error loading summary source:', error);
			return DOMPurify.sanitize(artifactText(record.summary, 'summary'), { ALLOWED_TAGS: [] });
		}
	}
}
