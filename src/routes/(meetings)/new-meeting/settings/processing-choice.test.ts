import { beforeEach, expect, test, vi } from 'vitest';
import { uploadSettingsOf } from '#lib/meetings/processing-settings.ts';
import type { ProcessingTemplate } from '#lib/meetings/processing-template.ts';
import { fetchProcessingTemplates } from '#lib/meetings/template-requests.ts';
import { deferred, json } from '#lib/testing.ts';
import { enabledSteps, ProcessingChoice } from './processing-choice.svelte.ts';

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));

const off = {
	transcription: false,
	summarization: false,
	action_points: false,
	key_decisions: false,
	meeting_minutes: false
};

test.each([
	[{}, 'transcription, summarization + 2 more'],
	[{ meeting_minutes: true }, 'transcription, summarization + 3 more'],
	[{ ...off, transcription: true, key_decisions: true }, 'transcription + key decisions'],
	[{ ...off, action_points: true }, 'action points'],
	[off, 'basic processing']
])('%o reads “%s”', (changes, expected) => {
	expect(enabledSteps({ ...uploadSettingsOf(), ...changes })).toBe(expected);
});

const templates: ProcessingTemplate[] = [
	{ id: 'standard_meeting', name: 'Standard', config: {} },
	{ id: 'basic', name: 'Basic', config: { processing_steps: { action_points: false } } },
	{ id: 'plain', name: 'Plain' }
];

test('a template without settings leaves them as they are', async () => {
	const choice = new ProcessingChoice(
		async () => templates,
		async () => ({})
	);
	await choice.load();
	expect(choice.selected).toBe('standard_meeting');
	choice.select('basic');
	expect(choice.notice).toBe('Configured for transcription, summarization + 1 more');
	choice.select('plain');
	expect(choice.settings.action_points).toBe(false);
});

test('what was chosen without the backend has its settings once that answers', async () => {
	const fetchTemplates = vi.fn(async () => templates);
	fetchTemplates.mockRejectedValueOnce(new Error('500'));
	const choice = new ProcessingChoice(fetchTemplates, async () => ({}));
	await choice.load();
	expect([choice.selected, choice.error]).toEqual([
		'standard',
		'Failed to load templates. Please try again.'
	]);
	choice.select('basic');
	await choice.load();
	expect([choice.selected, choice.error, choice.settings.action_points]).toEqual([
		'basic',
		'',
		false
	]);
});

test('models that come late fill what a template left empty', async () => {
	const models = deferred<{ summary_model: string; action_points_model: string }>();
	const config = { ai_models: { action_points_model: 'own' } };
	const choice = new ProcessingChoice(
		async () => [{ id: 'a', name: 'A', config }],
		() => models.promise
	);
	const loading = choice.load();
	await expect.poll(() => choice.selected).toBe('a');
	models.resolve({ summary_model: 'usual', action_points_model: 'usual' });
	await loading;
	expect(choice.settings).toMatchObject({ summary_model: 'usual', action_points_model: 'own' });
});

test('templates with gaps can be shown', async () => {
	const templates = { a: { id: 'a', name: null }, b: null, c: {} };
	vi.stubGlobal('fetch', async () => json({ templates }));
	expect(await fetchProcessingTemplates()).toEqual([{ id: 'a', name: 'a' }]);
	vi.unstubAllGlobals();
});
