import DOMPurify from 'dompurify';
import { withBracketedWords } from '../../bracketed-words.ts';
import { escapeHtml } from '../../search/search.ts';

/** What a page has to hand over. */
export type ExportContent = {
	/** HTML */
	summary?: string;
	actionPoints?: string;
	notes?: { title?: string | null; notes?: string | null }[];
	transcript?: { time?: string; text?: string | null }[];
};

export type ExportChoice = {
	summary: boolean;
	actionPoints: boolean;
	notes: boolean;
	transcript: boolean;
	timestamps: boolean;
};

const withLines = (text: string) => escapeHtml(text).replaceAll('\n', '<br />');

/** The chosen parts as one HTML text. */
export function exportSections(content: ExportContent, chosen: ExportChoice): string {
	const { summary = '', actionPoints = '', notes = [], transcript = [] } = content;
	const sections: string[] = [];
	if (chosen.summary) {
		// Some pages let people edit the summary in place
		const edited = document.getElementById('editableContent');
		const html = withBracketedWords(edited?.innerHTML ?? summary);
		sections.push(`<h1>Summary</h1>${DOMPurify.sanitize(html)}`);
	}
	if (chosen.actionPoints)
		sections.push(`<h1>Action Points</h1><div>${withLines(actionPoints)}</div>`);
	if (chosen.notes)
		for (const note of notes)
			sections.push(
				`<h1>${escapeHtml(note.title ?? '')}</h1><p>${withLines(note.notes ?? '')}</p>`
			);
	if (chosen.transcript && transcript.length) {
		const lines = transcript.map(({ time, text }) =>
			escapeHtml(`${chosen.timestamps && time ? `[${time}] ` : ''}${text ?? ''}`.trim())
		);
		sections.push(`<h1>Transcript</h1><p>${lines.join('<br />')}</p>`);
	}
	return sections.join('<hr />');
}
