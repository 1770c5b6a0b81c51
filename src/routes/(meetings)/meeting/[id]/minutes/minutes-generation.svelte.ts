import { messageOf } from '#lib/api/refusal.ts';
import { poll } from '#lib/poll.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';
import { rerunArtifacts } from '../requests.ts';

const CHECK_MS = 15_000;
const MOST_CHECKS = 40;

/** Has the AI write the minutes, and looks from time to time whether they are there. */
export class MinutesGeneration {
	generating = $state(false);
	message = $state('');
	error = $state('');

	#meeting: OpenMeeting;
	#rerun: typeof rerunArtifacts;
	#stopChecks?: () => void;
	#isOver = false;

	constructor(meeting: OpenMeeting, rerun = rerunArtifacts) {
		this.#meeting = meeting;
		this.#rerun = rerun;
	}

	generate = async (): Promise<void> => {
		if (this.generating) return;
		this.generating = true;
		this.message = this.error = '';
		try {
			await this.#rerun(this.#meeting.id, ['meeting_minutes']);
		} catch (error) {
			this.#end(messageOf(error, 'Failed to generate meeting minutes.'));
			return;
		}
		if (this.#isOver) return;
		this.message = 'Generating minutes. This tab will fill in when they are ready.';
		let checks = 0;
		this.#stopChecks = poll(async () => {
			checks++;
			await this.#meeting.refresh();
			const { meeting_minutes, media } = this.#meeting.record;
			if (meeting_minutes || media?.meeting_minutes) this.#end();
			else if (checks >= MOST_CHECKS)
				this.#end('Minutes are taking longer than expected. Reload to check again.');
		}, CHECK_MS);
	};

	/** When the page is left. */
	stop() {
		this.#isOver = true;
		this.#stopChecks?.();
	}

	#end(error = '') {
		this.#stopChecks?.();
		this.generating = false;
		this.message = '';
		this.error = error;
	}
}
