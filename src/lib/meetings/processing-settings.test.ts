import { expect, test } from 'vitest';
import { buildProcessingConfig, settingsOf, uploadSettingsOf } from './processing-settings.ts';

const usual = uploadSettingsOf();

const models = { summary_model: 'default', max_tokens: 100 };

test.each([
	['nothing', {}, models],
	[
		'a zero, though no nothing',
		{ quality: { min_confidence_threshold: 0, processing_location: null } },
		{ ...models, min_confidence_threshold: 0 }
	],
	[
		'its own models first',
		{ ai_models: { summary_model: '', temperature: 0 } },
		{ max_tokens: 100, temperature: 0 }
	],
	[
		'the minutes, by their older name alone',
		{ processing_steps: { create_meeting_minutes: true, key_decisions: false } },
		{ ...models, meeting_minutes: true, key_decisions: false }
	],
	['the kind of meeting', { meeting_type: 'standup' }, { ...models, meeting_type: 'standup' }]
])('a template decides: %s', (_, config, expected) => {
	const settings = uploadSettingsOf(config, models);
	const changed = Object.entries(settings).filter(
		([name, value]) => value !== usual[name as keyof typeof usual]
	);
	expect(Object.fromEntries(changed)).toEqual(expected);
});

test('what a template chose for privacy reaches the backend', () => {
	const anonymization = {
		level: 'full',
		anonymize_companies: true,
		anonymize_organizations: true,
		anonymize_dates: true,
		anonymize_financial_info: true,
		custom_patterns: 'K-[0-9]+'
	};
	const settings = uploadSettingsOf({ anonymization, output: { primary_format: 'plain' } });
	expect(buildProcessingConfig(settings)).toMatchObject({
		processing_steps: { meeting_minutes: false, generate_follow_up_questions: false },
		anonymization: {
			level: 'full',
			anonymize_organizations: true,
			anonymize_dates: true,
			anonymize_financial_info: true,
			custom_anonymization_patterns: 'K-[0-9]+'
		},
		output: { primary_format: 'plain' },
		meeting_type: 'general'
	});
	expect(buildProcessingConfig(settings).anonymization).not.toHaveProperty('anonymize_companies');
});

test('a template says only what differs from the usual settings', () => {
	const settings = settingsOf({
		processing_steps: { create_meeting_minutes: true, key_decisions: null },
		quality: { min_confidence_threshold: 0, processing_location: null },
		anonymization: { level: 'full' },
		ai_models: { temperature: 0.1 }
	});
	expect(settings).toEqual({
		...settingsOf(),
		meeting_minutes: true,
		min_confidence_threshold: 0,
		anonymization_level: 'full'
	});
	expect(settings).toMatchObject({ key_decisions: true, processing_location: 'local' });
});
