import { expect, test } from 'vitest';
import { tidied } from './list.ts';

const contact = { id: 5, kind: 'contact' };

test.each([
	['gaps and twins go, however deep', [null, { tags: ['a', null, 'a'] }, null], [{ tags: ['a'] }]],
	['kinds may share an id', [contact, { ...contact, kind: 'user' }, { ...contact }], 2],
	['in a row of numbers each has its place', { levels: [0, null, 0, 3] }, undefined],
	[
		'words stay words',
		{ speaker: 1, username: 7, context: 2 },
		{ speaker: '1', username: '7', context: 2 }
	],
	['what is no list stays', null, undefined]
])('%s', (_, answer, expected) => {
	const found = tidied(structuredClone<unknown>(answer));
	if (typeof expected === 'number') expect(found).toHaveLength(expected);
	else expect(found).toEqual(expected === undefined ? answer : expected);
});
