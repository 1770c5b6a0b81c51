import { afterEach, expect, test, vi } from 'vitest';
import { TryOut } from './try-out.svelte.ts';

afterEach(() => vi.unstubAllGlobals());

const recording = new Blob(['sound']);
const answer = (status: number, body: unknown = 'no JSON') => {
	const text = typeof body === 'string' ? body : JSON.stringify(body);
	vi.stubGlobal('fetch', async () => new Response(text, { status }));
};

test.each([
	[413, { detail: 'x' }, 'Audio too long. Please try a shorter recording.', false],
	[429, { detail: 'Slow down' }, 'Slow down', true],
	[429, {}, 'Rate limit exceeded. Please try again in a moment.', true],
	[502, undefined, 'Failed to process capture', true],
	[503, {}, 'Try It Out demo is currently unavailable. Please try again later.', true],
	[401, { detail: 'Who are you?' }, 'Who are you?', false]
])(
	'%i %j is explained, and the recording kept if it can still do',
	async (status, body, error, kept) => {
		answer(status, body);
		const tryOut = new TryOut();
		tryOut.choose('voice');
		await tryOut.submit(recording);
		expect(tryOut).toMatchObject({ mode: 'voice', error, processing: false });
		expect(tryOut.unsent).toBe(kept ? recording : undefined);
	}
);

test('the latest capture is the one to claim, and stays so when another is tried', async () => {
	const tryOut = new TryOut();
	for (const temp_id of ['t1', 't2']) {
		answer(200, { temp_id, atoms: [{ id: temp_id }] });
		await tryOut.submit('Call Maria');
		expect(tryOut.tempId).toBe(temp_id);
	}
	tryOut.startOver();
	expect(tryOut.tempId).toBe('');
	expect(localStorage.getItem('quillora_temp_id')).toBe('t2');
});
