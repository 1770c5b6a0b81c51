import { aside } from '#lib/api/aside.ts';
import { ConnectionError, messageOf } from '#lib/api/refusal.ts';
import { processAgain } from '#lib/meetings/media-requests.ts';
import type { Meeting } from '#lib/meetings/meeting.ts';
import type { ProcessingTemplate } from '#lib/meetings/processing-template.ts';
import { fetchProcessingTemplates } from '#lib/meetings/template-requests.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import type { OpenMeeting } from './open-meeting.svelte.ts';

export const usualTemplate = { id: 'standard_meeting', name: 'Standard Meeting' };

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
	/** Whether somebody is about to choose a template */
	choosing = $state(false);
	readonly defaultTemplateId = $derived(
		(this.templates.find(({ id }) => id === usualTemplate.id) ?? this.templates[0])?.id ?? ''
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

	/**
	 * Answers whether the backend has decided; when it agreed, the page is loaded anew. Throws when it
	 * gave no answer.
	 */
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
			toastStore.add('Reprocessing started.', 'success');
			this.#options.reload();
		} catch (error) {
			const text = `Could not start reprocessing: ${messageOf(error, '')}`;
			if (error instanceof ConnectionError) throw new Error(text, { cause: error });
			toastStore.add(text, 'error');
		} finally {
			this.busy = false;
		}
		return true;
	}

	/** With the usual template. */
	retry = async (): Promise<void> => {
		if (this.busy) return;
		this.busy = true;
		await aside(this.loadTemplates(), undefined);
		this.busy = false;
		await this.start(this.defaultTemplateId).catch(({ message }) =>
			toastStore.add(message, 'error')
		);
	};
}
