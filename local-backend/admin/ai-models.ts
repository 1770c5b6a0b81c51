import type { AiProvider, AiUseCaseConfig } from '../../src/lib/admin/ai-config.ts';
import { Table } from '../store.ts';

export const providers: AiProvider[] = [
	{
		type: 'ollama',
		default_model: 'llama3.2',
		timeout: 60,
		max_retries: 2,
		base_url: 'http://localhost:11434',
		enabled: true,
		available: true
	},
	{
		type: 'gemini',
		default_model: 'gemini-flash',
		timeout: 30,
		max_retries: 3,
		enabled: true,
		available: true
	},
	{
		type: 'mistral',
		default_model: 'mistral-small',
		timeout: 30,
		max_retries: 3,
		enabled: true,
		available: false
	},
	{
		type: 'anthropic',
		default_model: 'claude-haiku',
		timeout: 30,
		max_retries: 3,
		enabled: false,
		available: false
	}
];

const config = (prompt_template: string, details: Partial<AiUseCaseConfig> = {}) => ({
	providers: ['ollama'],
	model: '',
	temperature: 0.3,
	max_tokens: null,
	expected_response_time: null,
	prompt_template,
	...details
});

const defaults = {
	capture: config(
		'Sort what was said into tasks, ideas, questions and decisions.\nAnswer with one title for each.',
		{ temperature: 0.2, max_tokens: 1000, expected_response_time: 2 }
	),
	summary: config('Summarise the conversation. Name the topics, and what is still open.', {
		providers: ['ollama', 'gemini'],
		max_tokens: 4000
	}),
	action_points: config('List what somebody promised to do, with their name and the day.'),
	meeting_minutes: config('Write the minutes: who was there, what was discussed and decided.', {
		providers: []
	}),
	triage: config('Help to choose what comes first today. Be brief and kind.', { temperature: 0.7 })
};

export type UseCase = keyof typeof defaults;

export const useCases = Object.keys(defaults) as UseCase[];

const changed = new Table<{ id: number; name: UseCase; config: AiUseCaseConfig }>('ai_use_cases');

const rowOf = (name: UseCase) => changed.list((row) => row.name === name)[0];

export const configOf = (name: UseCase): AiUseCaseConfig => rowOf(name)?.config ?? defaults[name];

export function configure(name: UseCase, config: AiUseCaseConfig) {
	const row = rowOf(name);
	if (row) row.config = config;
	else changed.add({ name, config });
}

/** Who answers the next call of a use case */
export function modelFor(name: UseCase): { provider: string; model: string } {
	const { providers: wanted, model } = configOf(name);
	const named = wanted.map((type) => providers.find((provider) => provider.type === type));
	const { type, default_model } = named.find((provider) => provider?.available) ?? providers[0]!;
	return { provider: type, model: model || default_model };
}
