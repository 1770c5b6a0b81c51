import { expect, test } from 'vitest';
import { settingsOf } from './processing-settings.ts';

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
