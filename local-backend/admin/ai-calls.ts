import type { AiCallLog } from '../../src/lib/admin/ai-logs.ts';
import { Table } from '../store.ts';
import { onNewOrganisation } from '../world.ts';
import { configOf, modelFor, type UseCase } from './ai-models.ts';

type Call = AiCallLog & {
	/** What the rules say to it, whether or not the model "answered" */
	answer: string;
};

export const calls = new Table<Call>('ai_calls');

type Asked = Pick<Call, 'request_type' | 'system_prompt' | 'prompt' | 'answer'> &
	Record<'provider' | 'model', string> & { seconds: number };

/** A model whose name begins with "fail" shows what a failure looks like. */
export function addCall({ seconds, answer, ...asked }: Asked): Call {
	const success = !/^fail/i.test(asked.model);
	return calls.add({
		...asked,
		success,
		created_at: new Date().toISOString(),
		response_time: seconds,
		messages: [
			{ role: 'system', content: asked.system_prompt },
			{ role: 'user', content: asked.prompt }
		],
		response: success ? answer : '',
		error_message: success ? null : `The model “${asked.model}” did not answer.`,
		answer
	});
}

/** To be called wherever rules stand in for an AI. */
export const logAiCall = (useCase: UseCase, prompt: string, answer: string, ms: number) =>
	addCall({
		request_type: useCase,
		...modelFor(useCase),
		system_prompt: configOf(useCase).prompt_template,
		prompt,
		answer,
		seconds: ms / 1000
	});

onNewOrganisation(() => {
	if (calls.list().length) return;
	const ask = 'What should I work on today?';
	const answer = 'Start with “Send the offer to Holm Coffee”.';
	const triage = {
		request_type: 'triage',
		system_prompt: configOf('triage').prompt_template,
		prompt: ask,
		answer
	};
	addCall({ ...triage, provider: 'gemini', model: 'fail-safe-preview', seconds: 30 });
	logAiCall('triage', ask, answer, 1240);
	logAiCall(
		'capture',
		'Call the printer about the menus. Maybe we could open on Sundays?',
		'Call the printer about the menus\nMaybe we could open on Sundays?',
		860
	);
});
