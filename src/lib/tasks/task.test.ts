import { expect, test } from 'vitest';
import { isFlaggedByUser, isPrioritySetByUser, isPriorityUnset, priorityRank } from './task.ts';

const ai = { ai_generated: true };
const chosen = { priority_set_by_user: true };

test.each([
	//                                                       unset  by user  rank
	['the assistant’s medium', { ...ai, priority: 'medium' }, true, false, undefined],
	['its medium, picked', { ...ai, ...chosen, priority: 'medium' }, false, true, 3],
	['its high', { ...ai, priority: 'high' }, false, false, 4],
	['its high, picked', { ...ai, ...chosen, priority: 'high' }, false, true, 4],
	['medium by hand', { priority: 'medium' }, false, true, 3],
	['lowest by hand', { priority: 'lowest' }, false, true, 1],
	['none, though picked', { ...chosen, priority: null }, true, false, undefined],
	['one that nobody knows', { priority: 'urgent' }, false, true, undefined]
] as const)('priority: %s', (_name, details, unset, byUser, rank) => {
	const task = details as Parameters<typeof isPriorityUnset>[0];
	expect([isPriorityUnset(task), isPrioritySetByUser(task), priorityRank(task)]).toEqual([
		unset,
		byUser,
		rank
	]);
});

test('only the assistant’s own focus is not a person’s', () => {
	const byUser = [{}, ai, { ...ai, flagged_set_by_user: true }].map(isFlaggedByUser);
	expect(byUser).toEqual([true, false, true]);
});
