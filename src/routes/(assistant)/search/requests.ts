/*
 * Sends a search by words or by meaning to the backend and brings both answers into one shape, so
 * that the page can treat them alike. The word search only has its gaps filled, while each
 * semantic hit goes through resultOf.
 */
import { apiClient, type RequestOptions } from '#lib/api/json.ts';
import { query as queryText } from '#lib/api/path.ts';
import type {
	SearchAnswer,
	SearchResult,
	SemanticSearch,
	SemanticSearchHit
} from '#lib/search/search.ts';

const refusedFor = (what: string): RequestOptions => ({
	failure: ({ status }) =>
		status === 403
			? 'You do not have access to search this workspace. Ask the owner to share it with you.'
			: `Could not run the ${what}. The server did not respond as expected.`
});

export async function searchWords(query: string, type: string | null): Promise<SearchAnswer> {
	const { results, total_results } = await apiClient.get<Partial<SearchAnswer>>(
		`/api/v1/search/${queryText({ q: query, type_filter: type })}`,
		refusedFor('search')
	);
	return { results: results ?? [], total_results: total_results ?? 0 };
}

export async function searchMeaning(query: string, search_atoms: boolean): Promise<SearchAnswer> {
	const sent: SemanticSearch = { query, top_k: 20, search_atoms };
	const hits = await apiClient.post<SemanticSearchHit[]>(
		'/api/v1/search/semantic',
		sent,
		refusedFor('semantic search')
	);
	// The total counts the hits that came back, so it can't tell of matches beyond the 20 asked
	// for.
	return { results: hits.map(resultOf), total_results: hits.length };
}

/**
 * `position` is the index that map passes on. A fourth hit with neither id becomes "sem_3"; an id
 * of 0 is kept, as ?? skips null and undefined alone.
 */
export const resultOf = (hit: SemanticSearchHit, position: number): SearchResult => ({
	id: String(hit.entity_id ?? hit.atom_id ?? `sem_${position}`),
	type: hit.entity_type ?? (hit.atom_id == null ? 'unknown' : 'atom'),
	title: hit.name ?? hit.title ?? 'Untitled',
	content: hit.description ?? hit.content_preview ?? '',
	score: hit.score,
	metadata: { embedding_model: hit.embedding_model }
});
