import { sentencesOf } from '../../capture/thoughts.ts';
import { termOf, terms } from './terms.ts';

export type Depth = 'essential' | 'standard';

type Brief = {
	title: string;
	/** What was said or written about the agreement; every sentence finds its place */
	said: string[];
	/** Both by name, when both are known: who is the client is not for a rule to guess */
	parties?: string[];
	depth?: Depth;
};

const section = (title: string, text: string) => `## ${title}\n\n${text}`;
const bullets = (texts: string[]) => texts.map((text) => `- ${text}`).join('\n');

/** One place in markdown for a sentence, whatever its first signs would mean there. */
const inline = (sentence: string) =>
	sentence
		.trim()
		.replaceAll(/\s+/g, ' ')
		.replace(/^([-+*#>]+|\d+[.)]) /, '');

export const briefIn = (text: string) => sentencesOf(text).map(inline).filter(Boolean);

export function draft({ title, said, parties = [], depth = 'standard' }: Brief): string {
	const of = new Map(said.map((sentence) => [sentence, termOf(sentence)]));
	const saidAbout = (term: (typeof terms)[number] | undefined) =>
		said.filter((sentence) => of.get(sentence) === term);
	const [one, other] =
		parties.length === 2 ? parties : ['[NEEDS: client_name]', '[NEEDS: provider_name]'];
	const work = saidAbout(undefined);
	const sections = terms.flatMap((term) => {
		const words = saidAbout(term);
		if (words.length) return section(term.title, bullets(words));
		return term.isExtra && depth === 'essential' ? [] : section(term.title, term.gap);
	});
	return [
		`# ${title}`,
		`This agreement is between ${one} and ${other}.`,
		section('What is agreed', work.length ? bullets(work) : '[NEEDS: scope_of_work]'),
		...sections,
		section('Signatures', 'Place, date and signature of both parties:')
	].join('\n\n');
}
