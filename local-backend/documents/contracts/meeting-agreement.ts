import type { MeetingContractReadiness } from '../../../src/lib/documents/contract.ts';
import { attendeesOf, type MeetingRow } from '../../meetings/meetings.ts';
import { speakerName, writeUpOf } from '../../meetings/write-ups.ts';
import { fullName, people } from '../../world.ts';
import { sentencesOf } from '../../capture/thoughts.ts';
import { termOf, terms } from './terms.ts';

const AGREED = /\b(agreed (on|to)|go with|decided|deal|order)\b/i;
const AMOUNT = /[€$£]|\b(\d{3,}|hundred|thousand|million)\b/i;

const kinds: [string, RegExp][] = [
	['software_development', /\b(software|app|developers?)\b/i],
	['service_agreement', /\b(website|site|design|photographer)\b/i],
	['sales', /\b(menus|order|deliver|delivery)\b/i],
	['employment', /\b(salary|colleague|hire|hiring)\b/i],
	['rental', /\b(rent|landlord|lease)\b/i]
];

export type Agreement = {
	readiness: MeetingContractReadiness & { verdict: string };
	/** What was said that a contract can hold */
	said: string[];
	parties: string[];
};

const headings: Record<string, Pick<MeetingContractReadiness, 'summary' | 'next_step'>> = {
	ready: {
		summary: 'Something was agreed here, with a price.',
		next_step: 'Choose a type, and read the draft before you send it to anybody.'
	},
	thin: {
		summary: 'Something was ordered or decided, but the price was never settled.',
		next_step: 'Draft it now and fill in the gaps, or talk about them first.'
	},
	not_an_agreement: {
		summary: 'People talked about their work here, not about who gives what for what.',
		next_step: 'Pick a meeting in which a price and a task were agreed.'
	}
};

/** What a meeting settled, read by plain rules. */
export function agreementIn(meeting: MeetingRow): Agreement {
	const writeUp = writeUpOf(meeting);
	const sentences = (writeUp?.segments ?? []).flatMap(({ text }) =>
		sentencesOf(text).map((sentence) => sentence.trim())
	);
	const said = sentences.filter(
		(sentence) => !sentence.endsWith('?') && (AGREED.test(sentence) || AMOUNT.test(sentence))
	);
	const isPriced = said.some((sentence) => AGREED.test(sentence) && AMOUNT.test(sentence));
	const isThin = said.some((s) => AGREED.test(s)) && said.some((s) => AMOUNT.test(s));
	const verdict = isPriced ? 'ready' : isThin ? 'thin' : 'not_an_agreement';

	const speakers = writeUp ? Object.keys(writeUp.speakers) : [];
	const owner = people.get(meeting.user_id);
	const names = [
		...speakers.flatMap((speaker) => speakerName(writeUp!, speaker) ?? []),
		...(owner ? [fullName(owner)] : []),
		...attendeesOf(meeting).map(({ name }) => name)
	];
	const parties = [...new Set(names)].slice(0, 2);
	const text = sentences.join(' ');
	const isAgreement = verdict !== 'not_an_agreement';
	const settled = new Set(said.map(termOf));
	return {
		readiness: {
			verdict,
			should_warn: verdict !== 'ready',
			recommended_type: isAgreement
				? (kinds.find(([, words]) => words.test(text))?.[0] ?? 'generic')
				: undefined,
			...headings[verdict],
			parties: parties.map((name) => ({ name })),
			subject: isAgreement ? said.find((sentence) => AGREED.test(sentence)) : undefined,
			evidence: isAgreement ? said : [],
			missing: terms.filter((term) => !settled.has(term)).map(({ title }) => title)
		},
		said: isAgreement ? said : [],
		parties: isAgreement ? parties : []
	};
}
