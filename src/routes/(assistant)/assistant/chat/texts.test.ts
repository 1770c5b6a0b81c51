/*
 * Checks the chat's small text helpers with tables of inputs and expected results.
 */
import { expect, test } from 'vitest';
import { insertMention, mentionQuery } from './mention-text.ts';
import { splitTaskReferences } from './task-references.ts';
import { titleOf } from './title.ts';

test.each([
	['task 12', ['12']],
	['See Task #12 and TASK#13.', ['12', '13']],
	['(task #12)', ['12']],
	['subtask 12, tasks 12, task 12a', []]
])('the tasks named in “%s”', (content, ids) => {
	const pieces = splitTaskReferences(content);
	expect(pieces.map(({ text }) => text).join('')).toBe(content);
	expect(pieces.flatMap(({ taskId }) => taskId ?? [])).toEqual(ids);
});

// In the third row the emoji fills code units 49 and 50, so a cut at 50 keeps its first half,
// which has to go too.
test.each([
	['a'.repeat(50), 'a'.repeat(50)],
	['a'.repeat(51), `${'a'.repeat(50)}...`],
	[`${'a'.repeat(49)}🎉!`, `${'a'.repeat(49)}...`]
])('a chat that begins with “%s” is called “%s”', (message, title) => {
	expect(titleOf(message)).toBe(title);
});

test.each([
	['Ask @', ''],
	['Ask @pla', 'pla'],
	['Ask @pla ', undefined],
	['Ask pla', undefined]
])('behind “%s” somebody looks for %j', (text, query) => {
	expect(mentionQuery(text)).toBe(query);
});

test('a picked name takes the place of what was typed', () => {
	const text = '@pla and more';
	// The “$&” must come out as it is, not as a replacement pattern. “@”, 14 characters of label
	// and a space put the caret at 16.
	expect(insertMention(text, 4, 'Q3 $& planning')).toEqual({
		text: '@Q3 $& planning  and more',
		caret: 16
	});
});
