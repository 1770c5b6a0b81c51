import { expect, test } from 'vitest';
import { extractConversational, parseGuideProposal } from './guide-reply.ts';

test.each([
	['Hello', 'Hello'],
	['Hello <proposal>{}</proposal>', 'Hello'],
	['<conversational> Hel', 'Hel'],
	['x<conversational>Hello </conversational><proposal>{}', 'Hello'],
	['', '']
])('the user reads of %j only %j', (raw, text) => {
	expect(extractConversational(raw)).toBe(text);
});

const start = { action_type: 'start', label: 'start action', args: {}, confidence: 0.8 };

test.each([
	['no block', 'Hello', undefined],
	['an open block', '<proposal>{"type":"start"}', undefined],
	['none', '<proposal> none\n</proposal>', undefined],
	['an empty block', '<proposal></proposal>', undefined],
	['damaged JSON', '<proposal>{"type":</proposal>', undefined],
	['no record', '<proposal>null</proposal>', undefined],
	['a type alone', '<proposal>\n{"type": "start"}\n</proposal>', start],
	[
		'everything',
		'<proposal>{"type":"defer","label":"Later","args":{"when":"friday"},"confidence":0}</proposal>',
		{ action_type: 'defer', label: 'Later', args: { when: 'friday' }, confidence: 0 }
	],
	['a marked fence', '<proposal>Here:\n```json\n{"type":"start"}\n```\nOK?</proposal>', start],
	['a plain fence that stays open', '<proposal>```\n{"type":"start"}</proposal>', start],
	['the first of two', '<proposal>{"type":"start"}</proposal><proposal>{}</proposal>', start],
	[
		'neither type nor label',
		'<proposal>{"confidence":"high"}</proposal>',
		{ action_type: 'unknown', label: 'Action', args: {}, confidence: 0.8 }
	]
])('a proposal with %s', (_, raw, proposal) => {
	expect(parseGuideProposal(raw)).toEqual(proposal);
});
