import { download } from '../../download.ts';
import { UnsentForm } from '../../unsent-form.svelte.ts';
import { createSaveState } from '../../ui/messages/save-state.svelte.ts';
import type { ExportChoice, ExportContent } from './export-sections.ts';
import { isEmailAddress } from '#lib/email-address.ts';
import { openMailDraft } from './mail-draft.ts';

const types = { pdf: 'application/pdf', doc: 'application/msword', txt: 'text/plain' };

type Wishes = {
	chosen: ExportChoice;
	format: keyof typeof types;
	byMail: boolean;
	recipients: string[];
	/** The one being typed */
	recipient: string;
	message: string;
};

const usualWishes: Wishes = {
	chosen: { summary: true, actionPoints: false, notes: false, transcript: false, timestamps: true },
	format: 'pdf',
	byMail: false,
	recipients: [],
	recipient: '',
	message: ''
};

/** What somebody takes out of a meeting, and where it goes. */
export class MeetingExport {
	/** Nobody tells whether a mail has left, so its text stays */
	readonly form: UnsentForm<Wishes>;
	readonly progress = createSaveState();

	/** `place` tells its texts from those of other meetings. */
	constructor(place: number | string = '') {
		this.form = new UnsentForm(`unsent_export_${place}`, usualWishes);
	}

	addRecipient() {
		const { fields } = this.form;
		if (!isEmailAddress(fields.recipient)) return;
		fields.recipients = [...new Set([...fields.recipients, fields.recipient])];
		fields.recipient = '';
	}

	removeRecipient(address: string) {
		const { fields } = this.form;
		fields.recipients = fields.recipients.filter((other) => other !== address);
	}

	/** The dialog closes once the file is saved. */
	async run(read: (chosen: ExportChoice) => ExportContent | Promise<ExportContent>): Promise<void> {
		if (this.progress.busy) return;
		this.progress.start();
		const { fields } = this.form;
		const { format } = fields;
		try {
			const content = await read(fields.chosen);
			const { exportSections } = await import('./export-sections.ts');
			const html = exportSections(content, fields.chosen);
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
		this.form.open = false;
		if (fields.byMail) {
			// Typed, but not added
			this.addRecipient();
			openMailDraft({ to: fields.recipients, subject: 'Meeting notes', body: fields.message });
		}
	}
}
