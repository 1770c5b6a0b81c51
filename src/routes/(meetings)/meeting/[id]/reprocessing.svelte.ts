import { messageOf } from '#lib/api/refusal.ts';
import { processAgain } from '#lib/meetings/media-requests.ts';
import type { Meeting } from '#lib/meetings/meeting.ts';
import type { ProcessingTemplate } from '#lib/meetings/processing-template.ts';
import { fetchProcessingTemplates } from '#lib/meetings/template-requests.ts';
import { toastStore } from '#lib/ui/toasts.svelte.ts';
import type { OpenMeeting } from './open-meeting.svelte.ts';

const USUAL_TEMPLATE = 'standard_meeting';

/** The upload behind a meeting, which is what can be processed again. */
export function reprocessTarget({ href, media }: Meeting, meetingId: string): string {
	if (href?.startsWith('/media/')) return href.slice('/media/'.length).trim();
	return media?.uuid ?? media?.id?.toString() ?? meetingId;
}

type Options = {
	fetchTemplates?: typeof fetchProcessingTemplates;
	process?: typeof processAgain;
	reload?: () => void;
};

/** Has the recording processed again. */
export class Reprocessing {
	templates = $state.raw<ProcessingTemplate[]>([]);
	busy = $state(false);
	readonly defaultTemplateId = $derived(
		(this.templates.find(({ id }) => id === USUAL_TEMPLATE) ?? this.templates[0])?.id ?? ''
	);

	#meeting: OpenMeeting;
	#options: Required<Options>;

	constructor(meeting: OpenMeeting, options: Options = {}) {
		this.#meeting = meeting;
		this.#options = {
			fetchTemplates: fetchProcessingTemplates,
			process: processAgain,
			reload: () => location.reload(),
			...options
		};
	}

	/** Never fails: without templates the backend takes its own. */
	async loadTemplates(): Promise<void> {
		if (this.templates.length) return;
		try {
			this.templates = await this.#options.fetchTemplates();
		} catch (error) {
			console.error('Failed to fetch templates:', error);
		}
	}

	/** Answers whether the backend took it; then the page is loaded anew. */
	async start(template_id: string, settings: object = {}): Promise<boolean> {
		const target = reprocessTarget(this.#meeting.record, this.#meeting.id);
		if (!target) {
			toastStore.add('Could not work out which recording to reprocess.', 'error');
			return false;
		}
		if (this.busy) return false;
		this.busy = true;
		try {
			await this.#options.process(target, { ...settings, template_id });
		} catch (error) {
			const reason = messageOf(error, '');
			toastStore.add(`Could not start reprocessing: ${reason}`, 'error');
			return false;
		} finally {
			this.busy = false;
		}
		toastStore.add('Reprocessing started.', 'success');
		this.#options.reload();
		return true;
	}

	/** With the usual template. */
	retry = async (): Promise<void> => {
		await this.loadTemplates();
		await this.start(this.defaultTemplateId);
	};
}
