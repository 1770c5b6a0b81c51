/*
 * Sorts, filters and words documents for a list, and names the files they are saved as. One table
 * of orders feeds both the options to choose from and `inOrder`, so a new entry appears in both.
 * None of the functions changes the array it is given.
 */
import { titleOf, type Document } from '#lib/documents/document.ts';
import { parseTime } from '#lib/time.ts';

/**
 * A collator's `compare` is bound to it, so it works on its own.
 */
const { compare } = new Intl.Collator();
const byTitle = (a: Document, b: Document) => compare(a.title ?? '', b.title ?? '');

/**
 * An entry without `compare` is sorted by time in `inOrder`, where only 'date-asc' counts upwards.
 */
const orders = {
	'date-desc': { label: 'Date (newest first)' },
	'date-asc': { label: 'Date (oldest first)' },
	'title-asc': { label: 'Title (A–Z)', compare: byTitle },
	'title-desc': { label: 'Title (Z–A)', compare: (a: Document, b: Document) => byTitle(b, a) },
	type: {
		label: 'Type',
		compare: (a: Document, b: Document) => compare(a.type ?? '', b.type ?? '')
	}
};
export type DocumentOrder = keyof typeof orders;

export const orderOptions = Object.entries(orders).map(([value, { label }]) => ({
	value: value as DocumentOrder,
	label
}));

export function inOrder(documents: Document[], key: DocumentOrder): Document[] {
	const order = orders[key];
	if ('compare' in order) return documents.toSorted(order.compare);
	const sign = key === 'date-asc' ? 1 : -1;
	// Each time is parsed once, before sorting. A document without a readable time counts as 1970,
	// so it comes last when the newest are first.
	return documents
		.map((document) => ({ document, time: parseTime(document.updated_at)?.getTime() ?? 0 }))
		.sort((a, b) => sign * (a.time - b.time))
		.map(({ document }) => document);
}

export function withTitle(documents: Document[], search: string): Document[] {
	const wanted = search.toLowerCase();
	// An empty search keeps even documents without a title; any other search drops those.
	return documents.filter(({ title }) => !wanted || title?.toLowerCase().includes(wanted));
}

const SNIPPET_LENGTH = 120;

export function snippetOf({ content, content_markdown, current_markdown }: Document): string {
	// An empty text also gives way to the next one.
	const text = content || content_markdown || current_markdown || '';
	const line = text.slice(0, SNIPPET_LENGTH).replaceAll('\n', ' ');
	return text.length > SNIPPET_LENGTH ? `${line}…` : line;
}

export function fileNameOf(document: Document): string {
	const name = (document.title || `document-${document.id}`).replace(/[\\/:*?"<>|]+/g, '-');
	// Empty Markdown still makes an 'md' file; only null or undefined makes it 'txt'.
	return `${name}.${document.content_markdown == null ? 'txt' : 'md'}`;
}

export const quotedTitle = (document: Pick<Document, 'title'>) => `“${titleOf(document)}”`;
