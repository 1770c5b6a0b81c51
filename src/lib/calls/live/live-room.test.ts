/*
 * Tables for the two rules of a live room: which name is shown when the given one is blank ('u7'
 * is hidden, 'ursula' is not), and that an invite needs both address and token.
 */
import { expect, test } from 'vitest';
import { isLiveRoomInvite, participantName } from './live-room.ts';

test.each([
	[' Anna ', 'u7', 'Anna'],
	['', 'u7', 'Participant'],
	[undefined, 'guest-4', 'Guest'],
	[' ', 'ursula', 'ursula'],
	[null, undefined, 'Participant']
])('%j with the identity %j is shown as %s', (name, identity, shown) => {
	expect(participantName(name, identity)).toBe(shown);
});

test.each([
	[{ ws_url: 'wss://media', token: 't' }, true],
	[{ ws_url: 'wss://media', token: '' }, false],
	[{ token: 't' }, false],
	[null, false],
	['wss://media', false]
])('%j lets somebody join: %j', (answer, expected) => {
	expect(isLiveRoomInvite(answer)).toBe(expected);
});
