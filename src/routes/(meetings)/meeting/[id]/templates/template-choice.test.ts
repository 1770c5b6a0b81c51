import { expect, test } from 'vitest';
import { TemplateChoice } from './template-choice.svelte.ts';

const templates = [
	{ id: 'usual', name: 'Usual' },
	{ id: 'full', name: 'Full', config: { processing_steps: { create_meeting_minutes: true } } }
];

test('each template brings its settings; what was asked for at first stays with the first', async () => {
	const choice = new TemplateChoice('usual', { transcription: false }, async () => templates);
	await choice.load();
	expect(choice.settings).toMatchObject({ transcription: false, meeting_minutes: false });
	choice.templateId = 'full';
	expect(choice.settings).toMatchObject({ transcription: true, meeting_minutes: true });
	choice.settings.summarization = false;
	choice.templateId = 'full';
	expect(choice.settings.summarization).toBe(false);
	choice.templateId = 'usual';
	expect(choice.settings).toMatchObject({ summarization: true, meeting_minutes: false });
});

test('without a list, or without that template, the settings are those of the start', async () => {
	const unknown = new TemplateChoice('other', { transcription: false }, async () => templates);
	await unknown.load();
	expect([unknown.template, unknown.templateId]).toEqual([undefined, 'other']);
	expect(unknown.settings.transcription).toBe(false);

	const failed = new TemplateChoice('usual', {}, async () => {
		throw new Error('HTTP 500');
	});
	await failed.load();
	expect(failed.error).toBe('HTTP 500');
});
