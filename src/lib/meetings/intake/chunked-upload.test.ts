import { expect, test, vi } from 'vitest';
import { ConnectionError } from '../../api/refusal.ts';
import { json } from '../../testing.ts';
import { chunkedUpload, type FileUpload } from './chunked-upload.ts';

const CHUNK = 8 * 1024 * 1024;

/** As large as it says, though nothing is in it */
const fileOf = (size: number) =>
	({
		size,
		slice: (first: number, end: number) => ({ size: Math.min(end, size) - first })
	}) as Blob;

/** Each answer is a status, or none for a lost connection. */
function send(size: number, answers: (number | null)[], arrived = 0) {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	const parts: [first: number, size: number][] = [];
	const pauses: number[] = [];
	const end = new AbortController();
	const file: FileUpload = { file: fileOf(size), uploadUrl: '/upload', arrived };
	const upload = chunkedUpload(
		file,
		{ signal: end.signal },
		{
			send: async (_, { bytes, first }) => {
				parts.push([first, bytes.size]);
				const status = answers.shift()!;
				if (status === null) throw new ConnectionError();
				if (status === 308) return new Response(null, { status });
				return json(status < 400 ? { uuid: 'a-b' } : { detail: 'The team is full' }, status);
			},
			delay: async (ms) => pauses.push(ms)
		}
	);
	return { upload, file, parts, pauses, end };
}

const whole: [number, number] = [0, CHUNK];
const lastByte: [number, number] = [CHUNK, 1];

test.each([
	['one part', CHUNK, [201], { uuid: 'a-b' }, [whole], []],
	['a byte too many', CHUNK + 1, [200, 200], { uuid: 'a-b' }, [whole, lastByte], []],
	['an end without a word', CHUNK + 1, [308, 308], undefined, [whole, lastByte], []],
	['nothing to send', 0, [], undefined, [], []],
	[
		'in the third try',
		CHUNK + 1,
		[308, 429, 503, 200],
		{ uuid: 'a-b' },
		[whole, lastByte, lastByte, lastByte],
		[2000, 4000]
	]
])('a file arrives: %s', async (_, size, answers, result, parts, pauses) => {
	const sent = send(size, answers);
	expect(await sent.upload).toEqual(result);
	expect([sent.parts, sent.pauses]).toEqual([parts, pauses]);
});

test('a part that was too much for the line goes out smaller', async () => {
	const { upload, parts, file } = send(CHUNK, [null, null, 308, null, null, null]);
	await expect(upload).rejects.toThrow('Chunk upload failed after 3 attempts');
	const half = CHUNK / 16;
	expect(parts).toEqual([
		whole,
		[0, CHUNK / 4],
		[0, half],
		[half, half],
		[half, half],
		[half, half]
	]);
	expect([file.arrived, file.partBytes]).toEqual([half, half]);
});

test.each([
	['goes on where it was', [200], [lastByte]],
	['begins anew when the backend has forgotten it', [404, 308, 200], [lastByte, whole, lastByte]]
])('an upload that broke off %s', async (_, answers, expected) => {
	const { upload, parts } = send(CHUNK + 1, answers, CHUNK);
	expect(await upload).toEqual({ uuid: 'a-b' });
	expect(parts).toEqual(expected);
});

test('a refusal is final, and says why', async () => {
	const { upload, parts } = send(CHUNK, [422, 200]);
	await expect(upload).rejects.toThrow('The team is full');
	expect(parts).toHaveLength(1);
});

test('without a network nothing is tried until it is back', async () => {
	const online = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
	const { upload, parts } = send(CHUNK, [200]);
	await new Promise((resolve) => setTimeout(resolve));
	expect(parts).toEqual([]);
	online.mockRestore();
	window.dispatchEvent(new Event('online'));
	await upload;
	expect(parts).toEqual([whole]);
});

test('an upload that was ended is not tried again', async () => {
	const { upload, parts, end } = send(CHUNK, [null, 200]);
	end.abort(new Error('Signed out'));
	await expect(upload).rejects.toThrow('Signed out');
	expect(parts.length).toBeLessThan(2);
});
