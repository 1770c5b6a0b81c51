/**
 * Cuts a message into pieces that join back to the same text, where each piece naming a task also
 * carries its digits, while brackets stay in the text.
 */
const reference = /\(?\btask\s*#?(\d+)\b\)?/gi;

type Piece = { text: string; taskId?: string };

/** Cuts a message where it names tasks, such as "(task #12)". */
export function splitTaskReferences(content: string): Piece[] {
	const pieces: Piece[] = [];
	let end = 0;
	for (const match of content.matchAll(reference)) {
		if (match.index > end) pieces.push({ text: content.slice(end, match.index) });
		pieces.push({ text: match[0], taskId: match[1] });
		end = match.index + match[0].length;
	}
	if (end < content.length) pieces.push({ text: content.slice(end) });
	return pieces;
}
