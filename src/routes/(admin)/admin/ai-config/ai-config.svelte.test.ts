import { flushSync } from 'svelte';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { AiConfigValidation, AiUseCaseConfig } from '#lib/admin/ai-config.ts';
import { deferred } from '#lib/testing.ts';
import { toastStore } from '#lib/ui/messages/toasts.svelte.ts';
import { AiConfig } from './ai-config.svelte.ts';
import { formatUseCaseLabel } from './labels.ts';

const config = (model: string): AiUseCaseConfig => ({
	providers: [],
	model,
	temperature: 0.5,
	max_tokens: null,
	expected_response_time: null,
	prompt_template: ''
});

const requests = {
	fetchAIProviders: async () => [],
	fetchAIUseCases: async () => ({ summary: config('a'), task_triage: config('b') }),
	validateConfig: vi.fn(async (): Promise<AiConfigValidation> => ({ valid: true })),
	saveConfig: vi.fn(async (): Promise<unknown> => ({}))
};

async function openPage() {
	let page!: AiConfig;
	const leave = $effect.root(() => void (page = new AiConfig(requests)));
	onTestFinished(leave);
	flushSync();
	await page.load();
	return { page, leave };
}

beforeEach(() => {
	sessionStorage.clear();
	vi.clearAllMocks();
});

test('a save belongs to the use case that it began with', async () => {
	const { page } = await openPage();
	page.edit();
	page.draft!.model = 'new';
	const answer = deferred<AiConfigValidation>();
	requests.validateConfig.mockReturnValueOnce(answer.promise);
	const saving = page.save();
	page.select('task_triage');
	answer.resolve({ valid: true, warnings: ['Hm'] });
	await saving;
	expect(requests.saveConfig.mock.calls).toEqual([['summary', config('new')]]);
	expect(page).toMatchObject({ selected: 'task_triage', current: config('b'), warnings: [] });
	expect(page.saving.state).toBe('idle');
	page.select('summary');
	expect(page.current).toEqual(config('new'));
});

test('whoever has gone on hears that it failed', async () => {
	const tell = vi.spyOn(toastStore, 'add');
	const { page } = await openPage();
	page.edit();
	requests.saveConfig.mockRejectedValueOnce(new Error('Failed to put data: 500 - {}'));
	const saving = page.save();
	page.select('task_triage');
	await saving;
	expect(tell).toHaveBeenCalledWith('Summary: Could not save this configuration.', 'error');
	expect(page.saving.state).toBe('idle');
});

test('what was rejected stays in the editor, also over a reload', async () => {
	const { page, leave } = await openPage();
	page.select('task_triage');
	page.edit();
	page.draft!.temperature = 5;
	requests.validateConfig.mockResolvedValueOnce({ valid: false, errors: ['Too hot'] });
	await page.save();
	expect(page).toMatchObject({ errors: ['Too hot'], draft: { temperature: 5 } });
	expect(requests.saveConfig).not.toHaveBeenCalled();
	flushSync();
	leave();
	const { page: next } = await openPage();
	expect(next).toMatchObject({ selected: 'task_triage', draft: { temperature: 5 } });
	// The use case may be gone by then; its draft belongs to no other
	vi.spyOn(requests, 'fetchAIUseCases').mockResolvedValueOnce({ summary: config('a') } as never);
	await next.load();
	expect(next).toMatchObject({ selected: 'summary', draft: null });
});

test.each([
	['meeting_minutes', 'Meeting Minutes'],
	['summary', 'Summary']
])('%s reads "%s"', (name, label) => expect(formatUseCaseLabel(name)).toBe(label));
