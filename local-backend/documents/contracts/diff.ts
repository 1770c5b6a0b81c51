/*
 * Compares two texts for a reader, first line by line and then word by word within the lines that
 * changed. The same compare serves both rounds: diffOf gives it the lines, and paragraph gives it
 * the words of each run of changed lines. The plain text and the counts come from the first round,
 * so they speak of lines, while the HTML marks single words.
 */
import type { ContractDiffPreview } from '../../../src/lib/documents/contract-editor.ts';

type Piece = { sign: ' ' | '-' | '+'; text: string };

/** What stays, goes and comes on the way from one list to the other. */
function compare(before: string[], after: string[]): Piece[] {
	/** How much the rests from here on have in common */
	const common = Array.from({ length: before.length + 1 }, () => new Uint32Array(after.length + 1));
	// Filled from the end, because each cell needs the ones after it; the last row and column stay
	// 0. For a, b against b, the rests have 1 in common both from a and from b on, so the walk
	// below drops a and keeps b. Memory grows with the product of both lengths: 1000 lines on each
	// side take about 4 MB.
	for (let i = before.length - 1; i >= 0; i--)
		for (let j = after.length - 1; j >= 0; j--)
			common[i]![j] =
				before[i] === after[j]
					? common[i + 1]![j + 1]! + 1
					: Math.max(common[i + 1]![j]!, common[i]![j + 1]!);
	const pieces: Piece[] = [];
	let [i, j] = [0, 0];
	while (i < before.length || j < after.length)
		if (i < before.length && before[i] === after[j]) {
			pieces.push({ sign: ' ', text: before[i++]! });
			j++;
		} else if (
			j === after.length ||
			(i < before.length && common[i + 1]![j]! >= common[i]![j + 1]!)
		)
			pieces.push({ sign: '-', text: before[i++]! });
		else pieces.push({ sign: '+', text: after[j++]! });
	return pieces;
}

/**
 * The ampersand has to come first, or the one in "&lt;" would be escaped again.
 */
const escaped = (text: string) =>
	text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');

const marks = {
	' ': escaped,
	'-': (text: string) => `<del class="removed">${escaped(text)}</del>`,
	'+': (text: string) => `<ins class="added">${escaped(text)}</ins>`
};

/** Changes that follow each other read as one. */
function joined(pieces: Piece[]): Piece[] {
	const runs: Piece[] = [];
	for (const piece of pieces)
		if (runs.at(-1)?.sign === piece.sign) runs.at(-1)!.text += piece.text;
		else runs.push({ ...piece });
	return runs;
}

/**
 * Splits on both sides of white space and keeps it: "Within 30" gives "Within", " " and "30", so
 * joining the pieces restores the text exactly. Without lines of this sign the split yields one
 * empty string, which the filter drops.
 */
const wordsOf = (lines: Piece[], sign: Piece['sign']) =>
	lines
		.filter((line) => line.sign === sign)
		.map(({ text }) => text)
		.join('\n')
		.split(/(?<=\s)|(?=\s)/)
		.filter(Boolean);

/** Neighbouring lines that changed, word by word. */
const paragraph = (lines: Piece[]) =>
	`<p>${joined(compare(wordsOf(lines, '-'), wordsOf(lines, '+')))
		.map(({ sign, text }) => marks[sign](text))
		.join('')
		.replaceAll('\n', '<br>')}</p>`;

type Diff = Required<Omit<ContractDiffPreview, 'summary'>>;

export function diffOf(before: string, after: string): Diff {
	// A blank line is neither new nor gone for a reader
	const linesOf = (text: string) => text.split('\n').filter((line) => line.trim());
	const lines = compare(linesOf(before), linesOf(after));
	// Each unchanged line opens a new group, so only changed lines that touch each other share a
	// paragraph. Groups that stay empty are dropped below.
	const groups: Piece[][] = [[]];
	for (const line of lines)
		if (line.sign === ' ') groups.push([]);
		else groups.at(-1)!.push(line);
	const changed = lines.filter(({ sign }) => sign !== ' ');
	return {
		diff_text: changed.map(({ sign, text }) => `${sign} ${text}`).join('\n'),
		diff_html: groups
			.filter((group) => group.length)
			.map(paragraph)
			.join(''),
		additions: changed.filter(({ sign }) => sign === '+').length,
		deletions: changed.filter(({ sign }) => sign === '-').length
	};
}
