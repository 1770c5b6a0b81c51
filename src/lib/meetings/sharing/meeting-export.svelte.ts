import { download } from '../../download.ts';
import { createSaveState } from '../../ui/save-state.svelte.ts';
import { exportSections, type ExportChoice, type ExportContent } from './export-sections.ts';
import { isEmailAddress } from '#lib/email-address.ts';
import { openMailDraft } from './mail-draft.ts';

const types = { pdf: 'application/pdf', doc: 'application/msword', txt: 'text/plain' };

/** What somebody takes out of a meeting, and where it goes. */
export class MeetingExport {
	/** Whether its dialog is open */
	open = $state(false);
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

	/** The dialog closes once the file is saved. */
	async run(content: ExportContent): Promise<void> {
		if (this.progress.busy) return;
		this.progress.start();
		const { format } = this;
		try {
			const html = exportSections(content, this.chosen);
			const file =
				format === 'pdf'
					? await (await import('./make-pdf.ts')).makePdf(html)
					: // Without this mark, word processors take it for a text in an old Western alphabet
						(format === 'doc' ? '\uFEFF' : '') + html;
			download(file, `meeting_export_${Date.now()}.${format}`, types[format]);
		} catch (error) {
			console.error('Error exporting meeting:', error);
			this.progress.fail('The file could not be made. Please try again.');
			return;
		}
		this.progress.reset();
		this.open = false;
		if (this.byMail) {
			// Typed, but not added
			this.addRecipient();
			openMailDraft({ to: this.recipients, subject: 'Meeting notes', body: this.message });
		}
	}
}
