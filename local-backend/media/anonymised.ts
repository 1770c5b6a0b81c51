import type { Segment } from '../meetings/findings.ts';
import type { settingsOf } from './templates.ts';

const ADDRESS = /[^\s@]+@[^\s@]+\.\w+/g;
const PHONE = /\+?\d[\d ()/-]{6,}\d/g;
/** A word that is written like a name in the middle of a sentence */
const NAME =
	/(?<=[\p{Ll},] )(?!I\b|Monday|Tuesday|Wednesday|Thursday|Friday|Saturday|Sunday|Danish|English)\p{Lu}\p{L}+/gu;
/** Somebody who is spoken to at its start */
const CALLED = /^(?!(Yes|No|Well|Thanks|Hello|Good|So|Then|First)\b)\p{Lu}\p{Ll}+(?=, )/u;

/** A transcript without what its settings keep out. */
export function anonymised(segments: Segment[], settings: ReturnType<typeof settingsOf>) {
	if (settings.anonymization_level === 'none') return segments;
	const rules: [boolean, RegExp, string][] = [
		[settings.anonymize_emails, ADDRESS, '[address]'],
		[settings.anonymize_phone_numbers, PHONE, '[number]'],
		[settings.anonymize_names, NAME, '[name]'],
		[settings.anonymize_names, CALLED, '[name]']
	];
	return segments.map((segment) => ({
		...segment,
		text: rules.reduce(
			(text, [applies, found, instead]) => (applies ? text.replace(found, instead) : text),
			segment.text
		)
	}));
}
