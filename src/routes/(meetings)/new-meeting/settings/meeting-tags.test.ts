import { expect, test } from 'vitest';
import { MeetingTags } from './meeting-tags.svelte.ts';

test('a value stands once, and a key goes with its last one', () => {
	const tags = new MeetingTags({ fields: { tags: {} } });
	const popularClient = () => tags.popular.find(({ key }) => key === 'client')?.value;
	tags.add('client', 'acme');
	expect([tags.values, popularClient()]).toEqual([{ client: ['acme'] }, 'google']);
	tags.add('client', 'acme');
	tags.add('quarter', 'Q1');
	tags.remove('client', 'acme');
	tags.add('client', 'google');
	expect(Object.entries(tags.values)).toEqual([
		['quarter', ['Q1']],
		['client', ['google']]
	]);
});
