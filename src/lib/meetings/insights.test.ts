import { expect, test } from 'vitest';
import { impactSignals, normalizeMeetingInsights, proposalFields } from './insights.ts';

const read = (answer: unknown) => normalizeMeetingInsights(answer, 7);

test('an empty answer has everything but content', () =>
	expect(read({})).toEqual({
		meeting_id: 7,
		enrichment_status: 'unavailable',
		topics: [],
		highlights: [],
		impact_proposals: [],
		counts: { topics: 0, insights: 0, impact_proposals: 0, unreviewed: 0 }
	}));

test.each([
	['a blank title ends the search', { title: '', label: 'x' }, { title: 'Meeting highlight' }],
	['text inside the content', { content: { text: ' a ' } }, { detail: 'a' }],
	['the content as text', { content: ' a ' }, { detail: 'a' }],
	['a number as text', { timestamp_seconds: 'x', start_time: '75.5' }, { timestamp_seconds: 75.5 }],
	['no id', {}, { id: 'highlight-0' }]
])('highlight: %s', (_what, item, expected) =>
	expect(read({ chapters: [item] }).highlights[0]).toMatchObject(expected)
);

test('proposals may lie in the highlights, and count until they are reviewed', () => {
	const insights = read({
		proposals: [],
		topic_count: '7',
		highlights: [
			{ impact_proposals: [{ state: 'DISMISSED' }] },
			{ content: { impact_proposals: [{ state: 'Proposed' }, {}] } }
		],
		topics: ['Menu ', { label: 'Budget' }, ' ', 3]
	});
	expect(insights.impact_proposals.map(({ id, state }) => [id, state])).toEqual([
		['proposal-0', 'rejected'],
		['proposal-1', 'Proposed'],
		['proposal-2', 'pending']
	]);
	expect(insights.topics).toEqual(['Menu', 'Budget']);
	expect(insights.counts).toEqual({ topics: 7, insights: 2, impact_proposals: 3, unreviewed: 2 });
	expect(read({ counts: { unreviewed: 9 } }).counts.unreviewed).toBe(9);
});

test('a review brings only what its answer carries', () =>
	expect(proposalFields({ proposal_id: 3, status: 'accepted' })).toEqual({
		id: 3,
		state: 'accepted'
	}));

test.each([[[{}]], [{ items: [{}] }], [{ impacts: [{}] }]])('signals come in %j', (answer) =>
	expect(impactSignals(answer)).toMatchObject([
		{ id: 'impact-0', meeting_name: 'Meeting', title: 'Meeting signal' }
	])
);
