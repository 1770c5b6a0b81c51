import { Hono } from 'hono';
import * as v from 'valibot';
import type { SearchAnswer, SearchResult, SemanticSearchHit } from '../src/lib/search/search.ts';
import { bodyOf, limitOf } from './request.ts';
import { signedIn, type Signed } from './accounts/sessions.ts';
import { nearness } from './meaning.ts';
import type { Person } from './world.ts';

const sources: ((person: Person) => SearchResult[])[] = [];

/** Each subject hands in the records that a person may find, with their whole text as `content`. */
export function searchable(source: (person: Person) => SearchResult[]) {
	sources.push(source);
}

export const recordsFor = (person: Person) => sources.flatMap((source) => source(person));
export const ageOf = (result: SearchResult) =>
	Date.now() - Date.parse(result.metadata.created_at ?? '0');

/** 0 when a word is missing; a word in the title counts more than one in the text. */
function score({ title, content }: SearchResult, words: string[]): number {
	let sum = 0;
	for (const word of words) {
		if (title.toLowerCase().includes(word)) sum += 3;
		else if (content.toLowerCase().includes(word)) sum += 1;
		else return 0;
	}
	return sum;
}

const SNIPPET_LENGTH = 180;

/** The part of a text where the words stand. */
export function snippet(text: string, words: string[]): string {
	if (text.length <= SNIPPET_LENGTH) return text;
	const found = words.map((word) => text.toLowerCase().indexOf(word)).filter((at) => at >= 0);
	const from = Math.max(0, Math.min(...found, text.length) - 40);
	const start = found.length ? from : 0;
	const end = start + SNIPPET_LENGTH;
	return `${start ? '…' : ''}${text.slice(start, end).trim()}${end < text.length ? '…' : ''}`;
}

export const search = new Hono<Signed>();

/** Without a query it answers the latest records. */
search.get('/api/v1/search', signedIn, (c) => {
	const words = (c.req.query('q') ?? '').toLowerCase().split(/\s+/).filter(Boolean);
	const type = c.req.query('type_filter');
	const matches = recordsFor(c.get('person'))
		.filter((result) => !type || result.type === type)
		.map((result) => ({ result, score: score(result, words) }))
		.filter((match) => !words.length || match.score > 0)
		.sort((a, b) => b.score - a.score || ageOf(a.result) - ageOf(b.result));
	return c.json({
		results: matches
			.slice(0, limitOf(c, 20))
			.map(({ result }) => ({ ...result, content: snippet(result.content, words) })),
		total_results: matches.length
	} satisfies SearchAnswer);
});

/** Titles with a word that begins as typed, those that begin so themselves first. */
search.get('/api/v1/search/suggest', signedIn, (c) => {
	const typed = (c.req.query('q') ?? '').trim().toLowerCase();
	if (!typed) return c.json([]);
	const position = (title: string) => ` ${title.toLowerCase()}`.indexOf(` ${typed}`);
	const titles = new Set(recordsFor(c.get('person')).map((result) => result.title));
	return c.json(
		[...titles]
			.filter((title) => position(title) >= 0)
			.sort((a, b) => Math.sign(position(a)) - Math.sign(position(b)))
			.slice(0, limitOf(c, 5))
	);
});

const meant = v.object({
	query: v.string(),
	top_k: v.optional(v.number(), 20),
	search_atoms: v.optional(v.boolean(), false)
});

function hitOf({ id, type, title, content }: SearchResult, score: number): SemanticSearchHit {
	const ownId = id.slice(type.length + 1);
	const text = snippet(content, []);
	return {
		...(type === 'atom'
			? { atom_id: ownId, title, content_preview: text }
			: { entity_id: ownId, entity_type: type, name: title, description: text }),
		score,
		embedding_model: 'related-words'
	};
}

const FAR = 0.3;

search.post('/api/v1/search/semantic', signedIn, async (c) => {
	const { query, top_k, search_atoms } = await bodyOf(c, meant);
	const near = recordsFor(c.get('person'))
		.filter(({ type }) => search_atoms || type !== 'atom')
		.map((record) => ({ record, score: nearness(record, query) }))
		.filter(({ score }) => score > FAR)
		.sort((a, b) => b.score - a.score || ageOf(a.record) - ageOf(b.record));
	return c.json(near.slice(0, top_k).map(({ record, score }) => hitOf(record, score)));
});
