import { expect, test } from 'vitest';
import type { TranscriptSegment } from '#lib/meetings/transcript.ts';
import { plainText, searchTurns, segmentAt, speakerOf, turnsIn } from './turns.ts';

test.each([
	['SPEAKER_00', 'Speaker 1'],
	['speaker-01', 'Speaker 2'],
	['Speaker 0', 'Speaker 1'],
	['Speaker 2', 'Speaker 2'],
	['unknown', 'Unknown speaker'],
	[' ', 'Unknown speaker'],
	['Ann', 'Ann']
])('"%s" shows as %s', (speaker, shown) => expect(speakerOf({ speaker, text: '' })).toBe(shown));

const say = (start_time: number, end_time: number | null, speaker: string, text = '') =>
	({ start_time, end_time, speaker, text, time: `00:00:0${start_time}` }) as TranscriptSegment;

test('a turn lasts through a pause of up to 8 s', () => {
	const turns = turnsIn([
		say(0, 2, 'Ann'),
		say(10, 12, 'Ann'),
		say(20.5, 21, 'Ann'),
		say(21, 22, 'Bo')
	]);
	expect(turns.map(({ segments }) => segments.length)).toEqual([2, 1, 1]);
});

const talk = turnsIn([
	say(1, 3, 'Ann', 'The menu'),
	say(3, 5, 'Ann', ' is printed '),
	say(6, 8, 'Bo', 'Ann pays for the menu')
]);

test.each([
	['ann', ['The menu', ' is printed ', 'Ann pays for the menu']],
	['MENU ', ['The menu', 'Ann pays for the menu']],
	['offer', []]
])('a search for "%s" leaves %j', (query, texts) =>
	expect(searchTurns(talk, query).flatMap((turn) => turn.segments.map(({ text }) => text))).toEqual(
		texts
	)
);

test('a copy has names and times where there are any', () => {
	expect(plainText(talk, true)).toBe(
		'Ann [00:00:01]\nThe menu is printed\n\nBo [00:00:06]\nAnn pays for the menu'
	);
	expect(plainText(turnsIn([say(1, 2, '', 'Hello')]), true)).toBe('[00:00:01]\nHello');
	expect(plainText(turnsIn([say(1, 2, '', 'Hello')]), false)).toBe('Hello');
});

const segments = [say(0, 4, 'a'), say(2, 4, 'b'), say(6, 8, 'c')];

test.each([
	[0, undefined],
	[1, 'a'],
	[3, 'b'],
	[5, 'b'],
	[7, 'c'],
	[8, undefined]
])('at %s s %s is marked', (position, speaker) =>
	expect(segmentAt(segments, position)?.speaker).toBe(speaker)
);
