import { expect, test, vi } from 'vitest';
import { ApiError } from '../api/refusal.ts';
import { ContactSearch } from './contact-search.svelte.ts';
import type { Contact } from './contact.ts';

const contact = (id: number, name: string) => ({ id, name }) as Contact;

/** Searches that the test answers, in whatever order. */
function world() {
	const searches = new Map<string, PromiseWithResolvers<Contact[]>>();
	const search = new ContactSearch({
		fetchContacts: ({ q = '' } = {}) => {
			const answer = Promise.withResolvers<Contact[]>();
			searches.set(q, answer);
			return answer.promise;
		},
		createContact: async ({ name }) => contact(9, name)
	});
	const type = (text: string) => {
		search.query = text;
		search.searchSoon();
		vi.advanceTimersByTime(200);
	};
	const settle = () => vi.advanceTimersByTimeAsync(0);
	const answer = (q: string, ...names: string[]) => {
		searches.get(q)!.resolve(names.map((name, id) => contact(id, name)));
		return settle();
	};
	const fail = (q: string, failure: Error) => {
		searches.get(q)!.reject(failure);
		return settle();
	};
	return { search, searches, type, answer, fail };
}

vi.useFakeTimers();

test.each<[string, string[], Contact[], boolean]>([
	['Bo', ['Bo Lund'], [], true],
	['bo', ['Bo'], [], false],
	['bo', [], [contact(5, 'BO')], false],
	['b', [], [], false]
])('"%s" beside %j and picked %j is a new name: %s', async (text, found, picked, isNew) => {
	const { search, type, answer } = world();
	type(` ${text} `);
	expect(search.isNewName(picked)).toBe(false);
	await answer(text, ...found);
	expect(search.isNewName(picked)).toBe(isNew);
	search.query += 'x';
	expect(search.isNewName(picked)).toBe(false);
});

test('the answer for what is typed wins, and a failed one still lets a name be added', async () => {
	const { search, type, answer, fail } = world();
	type('an');
	type('anna');
	await fail('anna', new ApiError('HTTP 500', 500));
	await answer('an', 'Anna Berg');
	expect(search.contacts).toEqual([]);
	expect(search.error).toBe('HTTP 500');
	expect(search.isNewName([])).toBe(true);
	expect(await search.create()).toEqual(contact(9, 'anna'));
	expect(search.query).toBe('');
});

test('a pick drops the search under way and the one to come', async () => {
	const { search, searches, type, answer } = world();
	type('an');
	search.query = 'ann';
	search.searchSoon();
	search.clear();
	await answer('an', 'Anna Berg');
	vi.advanceTimersByTime(1000);
	expect(search.contacts).toEqual([]);
	expect([...searches.keys()]).toEqual(['an']);
	search.query = 'an';
	expect(search.isNewName([])).toBe(false);
});
