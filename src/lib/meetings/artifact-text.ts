import { firstText, toRecord } from './loose-record.ts';

const names = {
	summary: ['summary', 'summary_text'],
	key_decisions: ['key_decisions', 'decisions'],
	meeting_minutes: ['meeting_minutes', 'minutes']
};

/** The text of what an AI wrote, or nothing. */
export function artifactText(value: unknown, artifact: keyof typeof names): string {
	if (typeof value === 'string') return value;
	const record = toRecord(value);
	const fields = [...names[artifact], 'content', 'text', 'markdown'];
	return firstText(...fields.map((name) => record[name])) ?? '';
}
