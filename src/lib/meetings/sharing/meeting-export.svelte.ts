import { download } from '../../download.ts';
import { createSaveState } from '../../ui/save-state.svelte.ts';
import { exportSections, type ExportChoice, type ExportContent } from './export-sections.ts';
import { isEmailAddress } from '#lib/email-address.ts';
import { openMailDraft } from './mail-draft.ts';

const types = { pdf: 'application/pdf', doc: 'application/msword', txt: 'text/plain' };

/** What somebody takes out of a meeting, and where it goes. */
export class MeetingExport {
	readonly chosen = $state<ExportChoice>({
		summary: true,
		actionPoints: false,
		notes: false,
		transcript: false,
		timestamps: true
	});
	format = $state<keyof typeof types>('pdf');
	byMail = $state(false);
	recipients = $state.raw<string[]>([]);
	/** The one being typed */
	recipient = $state('');
	message = $state('');
	readonly progress = createSaveState();

	addRecipient() {
		if (!isEmailAddress(this.recipient)) return;
		this.recipients = [...new Set([...this.recipients, this.recipient])];
		this.recipient = '';
	}

	removeRecipient(address: string) {
		this.recipients = this.recipients.filter((other) => other !== address);
	}

	/** Answers whether the file was saved. */
	async run(content: ExportContent): Promise<boolean> {
		if (this.progress.busy) return false;
		this.progress.start();
		const { format } = this;
		try {
			const html = exportSections(content, this.chosen);
			const file = format === 'pdf' ? await (await import('./make-pdf.ts')).makePdf(html) : html;
			download(file, `meeting_export_${Date.now()}.${format}`, types[format]);
		} catch (error) {
			console.error('Error exporting meeting:', error);
			this.progress.fail('The file could not be made. Please try again.');
			return false;
		}
		this.progress.reset();
		if (this.byMail) {
			// Typed, but not added
			this.addRecipient();
			openMailDraft({ to: this.recipients, subject: 'Meeting notes', body: this.message });
		}
		return true;
	}
}
