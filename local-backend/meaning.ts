import type { SearchResult } from '../src/lib/search/search.ts';

/** Words of each line mean something alike; "custom" stands for all that begin so. */
const related = [
	'money budget cost pric invoice pay offer receipt fund expens cheap',
	'customer client guest buyer user people audience',
	'meeting call talk conversation workshop check-in review kickoff',
	'plan schedul roadmap deadline calendar milestone date when',
	'design draft drawing picture typeface page layout look',
	'text word writ wording headline translat note document',
	'team colleague hiring staff member together',
	'trip travel train flight visit hotel journey',
	'begin start open launch kickoff first',
	'end finish done complet close last',
	'problem risk delay fail broken stuck worr trouble',
	'idea thought inspiration concept suggestion',
	'decision decide choose choice option agree',
	'food coffee menu dinner restaurant lunch eat drink',
	'website site page web online internet',
	'contract agreement sign legal lease',
	'buy order purchas shop get'
].map((line) => line.split(' '));

const fillers = new Set(
	'a about an and are as at be by did do does for from have how i in is it me my of on or our over said say that the there this to was we what where which who why with you'.split(
		' '
	)
);

const wordsOf = (text: string) =>
	(text.toLowerCase().match(/[\p{L}\p{N}-]+/gu) ?? []).filter((word) => !fillers.has(word));

const stemOf = (word: string) =>
	word.length > 4 ? word.replace(/(ings?|ed|ies|es|s|e|y|ly)$/, '') : word;

/** 1 for the same word in another form, less for a related one. */
function likeness(word: string, others: string[]): number {
	if (others.some((other) => stemOf(other) === stemOf(word))) return 1;
	const family = related.filter((stems) => stems.some((stem) => word.startsWith(stem))).flat();
	return others.some((other) => family.some((stem) => other.startsWith(stem))) ? 0.6 : 0;
}

/** How near a record comes to what is meant, from 0 to 1; its title counts more than its text. */
export function nearness({ title, content }: SearchResult, query: string): number {
	const wanted = wordsOf(query);
	if (!wanted.length) return 0;
	const [named, told] = [wordsOf(title), wordsOf(content)];
	const sum = wanted.reduce(
		(total, word) => total + Math.max(likeness(word, named), 0.8 * likeness(word, told)),
		0
	);
	return sum / wanted.length;
}
