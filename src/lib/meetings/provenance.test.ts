import { expect, test } from 'vitest';
import {
	artifactProvenance,
	hasProvenance,
	modelFamily,
	normalizeProvenance,
	type AiProvenance
} from './provenance.ts';

const readings: [string, unknown, Partial<AiProvenance>][] = [
	['an enum name', { provider: 'ProviderType.OPENAI' }, { provider: 'openai' }],
	['a blank first spelling', { provider_used: ' ', provider: 'x' }, { provider: 'x' }],
	['a nested record', { generation: { model: 'm' }, engine: 'E' }, { provider: 'e', model: 'm' }],
	['a fallback by status', { fallback_status: 'fallback_succeeded' }, { fallbackUsed: true }],
	[
		'a fallback record',
		{ fallback: { used: 'yes', reason: 'Too long' } },
		{ fallbackUsed: true, fallbackReason: 'Too long' }
	],
	['a plain fallback', { fallback: 'not_needed' }, { fallbackUsed: false }],
	['two attempts', { attempts: [{}, {}] }, { fallbackUsed: true }],
	['one attempt', { attempts: [{}] }, { fallbackUsed: null }],
	['a number', { fallback_used: 0 }, { fallbackUsed: false }],
	[
		'an unknown word before a known one',
		{ fallback_used: 'perhaps', is_fallback: 'yes' },
		{ fallbackUsed: null }
	],
	['no record at all', ['x'], { provider: null, model: null, fallbackUsed: null }]
];
test.each(readings)('reads %s', (_what, raw, expected) => {
	const provenance = normalizeProvenance(raw);
	expect(provenance).toMatchObject(expected);
	// What was read once reads the same again
	expect(normalizeProvenance(provenance)).toEqual(provenance);
});

test.each([
	['the meeting', { provenance: { summary: { model: 'a' } }, summary_provenance: { model: 'b' } }],
	['its media', { media: { artifact_metadata: { summary: { model: 'a' } } }, model_used: 'b' }],
	['flat fields', { media: { summary_model: 'a' } }],
	['the answer itself', { model_used: 'a' }]
])('an artifact is found in %s', (_where, record) =>
	expect(artifactProvenance(record, 'summary').model).toBe('a')
);

test('a meeting that says nothing has no provenance', () =>
	expect(hasProvenance(artifactProvenance({ id: 1, media: {} }, 'notes'))).toBe(false));

test.each([
	['claude-opus-4', undefined, 'claude-opus-5'],
	['GPT_5.6_Sol', undefined, 'gpt-5.6-luna'],
	['llama', 'ollama', 'ollama'],
	['Mistral_Large', undefined, 'mistral-large'],
	[null, undefined, '']
])('%s by %s belongs to "%s"', (model, provider, family) =>
	expect(modelFamily(model, provider)).toBe(family)
);
