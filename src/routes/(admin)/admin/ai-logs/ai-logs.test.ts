import { expect, test, vi } from 'vitest';
import type { AiCallLog, AiLogReplayResult } from '#lib/admin/ai-logs.ts';
import { deferred } from '#lib/testing.ts';
import { AiLogs, unchanged, type ReplayFields } from './ai-logs.svelte.ts';

const call = (id: number) => ({ id, system_prompt: `Prompt ${id}` }) as AiCallLog;

test('the latest entry is open, and a replay belongs to its own', async () => {
	const slow = deferred<AiCallLog>();
	const replay = deferred<AiLogReplayResult>();
	const replayAiCall = vi.fn().mockReturnValueOnce(replay.promise);
	const form = { fields: unchanged(), edit: (fields: ReplayFields) => void (form.fields = fields) };
	const logs = new AiLogs(form, {
		listAiCalls: async () => [],
		fetchAiCall: (id) => (id === 1 ? slow.promise : Promise.resolve(call(id))),
		replayAiCall
	});
	const first = logs.open(1);
	await logs.open(2);
	slow.resolve(call(1));
	await first;
	expect(logs.entry.data).toEqual(call(2));

	logs.fields.model = 'other';
	const replaying = logs.replay();
	await logs.open(3);
	expect(logs.replayed.loading).toBe(false);
	expect(logs.fields).toMatchObject({ model: '', system_prompt: 'Prompt 3' });
	replay.resolve({ success: true, response: 'Late' });
	await replaying;
	expect(logs.replayed.data).toBe('');

	replayAiCall.mockResolvedValueOnce({ success: false, error: 'Too long' });
	logs.fields.system_prompt = '';
	await logs.replay();
	expect(logs.replayError).toBe('Too long');
	const asIs = { model: null, processing_location: null, temperature: 0.7, system_prompt: null };
	expect(replayAiCall).toHaveBeenLastCalledWith(3, asIs);
});
