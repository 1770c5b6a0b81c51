import { expect, test } from 'vitest';
import { badgeText } from './badge-text.ts';
import { groupMessages } from './notes/note-message.ts';

test.each([
	['due_soon', 'Due Soon'],
	['high--priority_now', 'High Priority Now'],
	['  User ', ''],
	['follow-up for KPIs', 'Follow Up For KPIs'],
	[null, '']
])('the badge %j reads "%s"', (badge, text) => {
	expect(badgeText(badge)).toBe(text);
});

test('what somebody says in a row is one group', () => {
	const said = ['You: a', 'You: b', 'Bo: c', 'You: d'].map((line, day) => {
		const [name = '', text = ''] = line.split(': ');
		return { name, text, avatarUrl: '', timestamp: String(day) };
	});
	const groups = groupMessages(said).map(({ name, timestamp, messages }) => [
		name,
		timestamp,
		messages.join()
	]);
	expect(groups).toEqual([
		['You', '0', 'a,b'],
		['Bo', '2', 'c'],
		['You', '3', 'd']
	]);
});
