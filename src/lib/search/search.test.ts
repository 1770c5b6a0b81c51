import { beforeEach, expect, test } from 'vitest';
import { highlightMatches, recentSearches, searchResultRoute } from './search.ts';

test.each([
	['media_7', 'media', {}, '/media/7'],
	['task_12', 'task', {}, '/tasks/12'],
	['12', 'task', {}, '/tasks/12'],
	['document_a/b', 'document', {}, '/documents/a%2Fb'],
	['transcript_segment_3', 'transcript_segment', { document_id: 7, start_time: 0 }, '/media/7?t=0'],
	['transcript_segment_3', 'transcript_segment', { document_id: 7 }, '/media/7'],
	['transcript_segment_3', 'transcript_segment', {}, null],
	['action_point_3', 'action_point', { document_id: 7 }, '/media/7'],
	['atom_3', 'atom', {}, '/flow'],
	['contact_3', 'contact', {}, '/contacts'],
	['folder_3', 'folder', {}, null]
])('%s of type %s with %o leads to %s', (id, type, metadata, route) => {
	expect(searchResultRoute({ id, type, title: '', content: '', metadata })).toBe(route);
});

test.each([
	['Ann & Bob', 'ann bob', '<mark>Ann</mark> &amp; <mark>Bob</mark>'],
	['Ann & Bob', 'amp a b', 'Ann &amp; Bob'],
	['R&D', 'r&d', '<mark>R&amp;D</mark>'],
	['a marked note', 'note mark', 'a <mark>mark</mark>ed <mark>note</mark>'],
	['note', 'note ark', '<mark>note</mark>'],
	['budget', 'budget get', '<mark>budget</mark>'],
	['Budget', 'get budget', '<mark>Budget</mark>'],
	['2 (3) [x]', '(3) [x]', '2 <mark>(3)</mark> <mark>[x]</mark>'],
	['<img onerror="x">', '', '&lt;img onerror=&quot;x&quot;&gt;'],
	[undefined, 'note', '']
])('%s searched for "%s"', (text, query, html) => {
	expect(highlightMatches(text, query)).toBe(html);
});

beforeEach(() => localStorage.clear());

test('the history keeps ten searches, the latest first and none twice', () => {
	for (const query of ['first', 'second', 'first', 'x']) recentSearches.addQuery(query);
	expect(recentSearches.getHistory()).toEqual(['first', 'second']);
	for (let i = 0; i < 9; i++) recentSearches.addQuery(`later ${i}`);
	expect(recentSearches.getHistory()).toHaveLength(10);
	expect(recentSearches.getHistory().at(-1)).toBe('first');

	localStorage.setItem('searchHistory', '{damaged');
	expect(recentSearches.getHistory()).toEqual([]);
});
