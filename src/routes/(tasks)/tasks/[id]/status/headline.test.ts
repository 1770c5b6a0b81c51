import { expect, test } from 'vitest';
import type { ChecklistStatus } from '#lib/tasks/workflow.ts';
import { stalenessOf, taskStatusHeadline } from './headline.ts';

const now = Date.parse('2026-03-20T12:00:00Z');

test.each([
	['2026-03-20T11:59:30Z', 'just now', 0, false],
	['2026-03-19T13:00:00', '23h ago', 0, false],
	['2026-03-14T12:00:01Z', '5d ago', 5, false],
	['2026-03-14T12:00:00Z', '6d ago', 6, true],
	['', 'no updates yet', 0, false]
])('a task changed at %j was active %s', (updated_at, label, days, isStale) => {
	expect(stalenessOf({ updated_at }, now)).toEqual({ label, days, isStale });
});

const items = (...statuses: ChecklistStatus[]) =>
	statuses.map((status, id) => ({ id, label: '', status, parent_id: null }));
const stale = { isStale: true, days: 7 };
const fresh = { isStale: false, days: 0 };
const hint = { type: 'ai_suggestion', content: '' } as const;

test.each([
	['Shipped. 75% closed.', true, items('done', 'done', 'done', 'open'), stale, hint],
	['Stale 7d. Needs a next move.', false, items('done'), stale, hint],
	[
		'Almost there, 80% complete.',
		false,
		items('done', 'done', 'done', 'done', 'open'),
		fresh,
		hint
	],
	['AI left a hint.', false, items('abandoned'), fresh, hint],
	['Structured: 0 items, 0% done.', false, [], fresh, undefined]
])('%s', (headline, completed, subtasks, staleness, last) => {
	expect(taskStatusHeadline({ completed }, subtasks, staleness, last).headline).toBe(headline);
});
