import { expect, test } from 'vitest';
import type { Contract } from '#lib/documents/contract.ts';
import { draftedContract } from './drafted-contract.ts';
import { pickTemplateDepth } from './template-depth.ts';

test.each([
	['auto', 'nda', 'x'.repeat(300), 'essential'],
	['auto', 'nda', `${'x'.repeat(300)} Milestone`, 'standard'],
	['auto', 'nda', 'x'.repeat(500), 'essential'],
	['auto', 'rental', 'x'.repeat(501), 'standard'],
	['auto', 'nda', 'Our business relationship', 'standard'],
	['auto', 'consulting', 'Short', 'standard'],
	['essential', 'consulting', 'All about liability', 'essential'],
	['standard', 'nda', 'Short', 'standard']
] as const)('depth %s of a %s', (chosen, type, prompt, depth) => {
	expect(pickTemplateDepth(chosen, type, prompt)).toBe(depth);
});

test('a draft with gaps is filled from the prompt', () => {
	const fields = { title: ' ', type: '', prompt: ' Menus for Maja ' };
	const made = draftedContract({ fields, depth: 'essential', draft: { id: 'd1' } });
	expect(JSON.parse(JSON.stringify(made))).toEqual({
		title: 'Contract Draft',
		contract_type: 'generic',
		content_markdown: 'Menus for Maja',
		key_terms: { missing_questions: [], checklist: [], draft_id: 'd1', template_used: 'essential' },
		notes: 'Menus for Maja'
	});
});

test('a copy takes over parties, terms and meeting, but an address names the meeting first', () => {
	const source = {
		id: 4,
		parties: ['Maja'],
		key_terms: { currency: 'DKK', draft_id: 'old' },
		meeting_id: 8
	} as Partial<Contract> as Contract;
	const fields = { title: 'Second', type: 'sales', prompt: 'More' };
	const draft = { id: 'd2', title: 'x', contract_draft: '# Text', checklist: ['Sign'] };
	const origin = { fields, depth: 'standard', draft, source } as const;
	expect(draftedContract(origin)).toMatchObject({
		title: 'Second',
		parties: ['Maja'],
		key_terms: {
			currency: 'DKK',
			draft_id: 'd2',
			checklist: ['Sign'],
			copied_from_contract_id: 4
		},
		meeting_id: 8
	});
	expect(draftedContract({ ...origin, meetingId: 9 }).meeting_id).toBe(9);
});
