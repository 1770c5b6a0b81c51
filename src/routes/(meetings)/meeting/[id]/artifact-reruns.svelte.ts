import { followDocument, type DocumentStatus } from './document-stream.ts';
import type { OpenMeeting } from './open-meeting.svelte.ts';
import { rerunArtifacts } from './requests.ts';

const STREAM_ENDS_MS = 2000;
const RELOAD_MS = 4000;
const NO_NEWS = 'No more news came about this. What stands here is the latest there is.';

/** One thing that the AI can write again. */
class Rerun {
	busy = $state(false);
	message = $state('');

	start() {
		this.busy = true;
		this.message = '';
	}

	end(message = this.message) {
		this.busy = false;
		this.message = message;
	}
}

type Options = {
	loadActionPoints: () => Promise<unknown>;
	rerun?: typeof rerunArtifacts;
	follow?: typeof followDocument;
};

/** Has the AI write the summary and the action points again, and follows it until they are there. */
export class ArtifactReruns {
	readonly summary = new Rerun();
	readonly actionPoints = new Rerun();
	/** Both tabs show it */
	error = $state('');

	#meeting: OpenMeeting;
	#options: Required<Options>;
	#closeStream?: () => void;
	#reload?: ReturnType<typeof setTimeout>;
	#isOver = false;

	constructor(meeting: OpenMeeting, options: Options) {
		this.#meeting = meeting;
		this.#options = { rerun: rerunArtifacts, follow: followDocument, ...options };
	}

	rerunSummary = async (): Promise<void> => {
		if (this.summary.busy) return;
		this.summary.start();
		this.error = '';
		try {
			const { note, document_id } = await this.#options.rerun(this.#meeting.id, [
				'summary',
				'action_points'
			]);
			this.summary.message = note || 'Summary refresh queued. Waiting for updates...';
			if (document_id != null) this.#follow(document_id);
			else this.summary.end();
		} catch (error) {
			console.error('Error rerunning summary:', error);
			this.error = 'Failed to rerun summary. Please try again.';
			this.summary.end();
		}
	};

	rerunActionPoints = async (): Promise<void> => {
		if (this.actionPoints.busy) return;
		this.actionPoints.start();
		this.error = '';
		try {
			const { document_id } = await this.#options.rerun(this.#meeting.id, ['action_points']);
			this.actionPoints.message = 'Action points refresh queued. Waiting for updates...';
			if (document_id != null) this.#follow(document_id);
			else {
				this.actionPoints.end();
				this.#reload = setTimeout(this.#options.loadActionPoints, RELOAD_MS);
			}
		} catch (error) {
			console.error('Error rerunning action points:', error);
			this.error = 'Failed to rerun action points. Please try again.';
			this.actionPoints.end();
		}
	};

	/** When the page is left. */
	stop() {
		this.#isOver = true;
		clearTimeout(this.#reload);
		this.#closeStream?.();
	}

	#follow(documentId: number | string) {
		if (this.#isOver) return;
		this.#closeStream?.();
		const close = this.#options.follow(
			documentId,
			(status) => this.#take(status, close),
			() => {
				const { summary, actionPoints } = this;
				if (summary.busy || actionPoints.busy)
					this.#end(summary.busy ? NO_NEWS : '', actionPoints.busy ? NO_NEWS : '');
			}
		);
		this.#closeStream = close;
	}

	#take({ state, step, message, error }: DocumentStatus, close: () => void) {
		if (state === 'processing') {
			if (step === 'summarization' || step === 'summarizing') {
				this.summary.busy = true;
				this.summary.message = message || 'Generating summary...';
			} else if (step === 'action_points' || step === 'extracting_actions') {
				this.actionPoints.busy = true;
				this.actionPoints.message = message || 'Extracting action points...';
			}
		} else if (state === 'completed') {
			this.#end('Summary and action points updated!', '');
			// Another rerun may have a stream of its own by then
			setTimeout(close, STREAM_ENDS_MS);
		} else if (state === 'failed') {
			this.error = error || 'Processing failed. Please try again.';
			this.summary.end();
			this.actionPoints.end();
			close();
		}
	}

	#end(summaryMessage: string, actionPointsMessage: string) {
		this.summary.end(summaryMessage);
		this.actionPoints.end(actionPointsMessage);
		void this.#meeting.refreshAfterChange();
	}
}
