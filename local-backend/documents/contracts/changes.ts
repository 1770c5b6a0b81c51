import { fillGaps } from './gaps.ts';

/** What is to happen to the text. It is kept as such, since the text may go on changing meanwhile. */
export type Change =
	| { kind: 'replace'; find: string; put: string }
	| { kind: 'delete'; find: string }
	| { kind: 'add'; text: string }
	| { kind: 'fill'; values: Record<string, string> };

const QUOTED = /^(["'“”‘’])(.*)["'“”‘’]$/s;
const bare = (text: string) => text.trim().replace(QUOTED, '$2');

const headingFor = (subject: string) => subject[0]!.toUpperCase() + subject.slice(1);

function additionOf(wish: string): string {
	const subject = /^an? (?:clause|section|paragraph) (?:about|on|for) (.+?)\.?$/i.exec(wish)?.[1];
	// What it should say is not for a rule to invent
	return subject
		? `## ${headingFor(subject)}\n\n[NEEDS: ${subject.toLowerCase().replaceAll(/\W+/g, '_')}]`
		: wish;
}

/** The change that somebody asks for, if any. */
export function changeIn(wish: string): Change | undefined {
	const said = wish.trim().replace(/^please\s+/i, '');
	const [, find, put] = /^(?:replace|change)\s+(.+?)\s+(?:with|by|to)\s+(.+)$/is.exec(said) ?? [];
	if (find && put) return { kind: 'replace', find: bare(find), put: bare(put) };
	const gone = /^(?:delete|remove)\s+(.+)$/is.exec(said)?.[1];
	if (gone) return { kind: 'delete', find: bare(gone) };
	const added = /^add\s*:?\s+(.+)$/is.exec(said)?.[1];
	if (added) return { kind: 'add', text: additionOf(bare(added)) };
}

/** Whole words only: "30 days" isn't part of "130 days". */
function wordsLike(text: string, before = ''): RegExp {
	const words = text.split(/\s+/).map(RegExp.escape).join('\\s+');
	const isWord = (char: string) => /[\p{L}\p{N}]/u.test(char);
	const start = isWord(text[0]!) ? '(?<![\\p{L}\\p{N}])' : '';
	const end = isWord(text.at(-1)!) ? '(?![\\p{L}\\p{N}])' : '';
	return new RegExp(before + start + words + end, 'giu');
}

const levelOf = (line: string) => /^#+(?= )/.exec(line)?.[0].length ?? 0;

/** A section by its heading, with or without the word for it, else the words themselves. */
function without(text: string, what: string): string {
	const subject = what.replace(/^the /i, '').replace(/ (clause|section|paragraph)$/i, '');
	const heading = new RegExp(`^##+ ${RegExp.escape(subject)}\\s*$`, 'i');
	const lines = text.split('\n');
	const from = lines.findIndex((line) => heading.test(line));
	if (from >= 0) {
		const level = levelOf(lines[from]!);
		const length = lines
			.slice(from + 1)
			.findIndex((line) => levelOf(line) && levelOf(line) <= level);
		lines.splice(from, length < 0 ? lines.length : length + 1);
		return lines.join('\n');
	}
	const words = wordsLike(what, '[ \\t]*');
	return lines
		.flatMap((line) => {
			const rest = line.replace(words, '');
			// Of an entry that is gone no bullet stays
			return rest === line || /[\p{L}\p{N}]/u.test(rest) ? rest : [];
		})
		.join('\n');
}

/** People sign below everything else. */
function withAdded(text: string, added: string): string {
	const at = text.search(/^#+ signatures?\s*$/im);
	const [above, below] = at < 0 ? [text, ''] : [text.slice(0, at), text.slice(at)];
	return [above.trim(), added.trim(), below.trim()].filter(Boolean).join('\n\n');
}

function changed(text: string, change: Change): string {
	switch (change.kind) {
		case 'replace':
			return text.replace(wordsLike(change.find), () => change.put);
		case 'delete':
			return without(text, change.find);
		case 'add':
			return withAdded(text, change.text);
		case 'fill':
			return fillGaps(text, change.values);
	}
}

/** The same text comes back when nothing fits. */
export const withChanges = (text: string, changes: Change[]): string =>
	changes.reduce(changed, text);
