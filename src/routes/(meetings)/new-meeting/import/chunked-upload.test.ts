/*
 * Runs chunkedUpload with a sender that replays a list of answers and a delay that only notes its
 * length. Each test then compares the parts sent, as first byte and size, and the pauses between
 * tries, without any waiting or real data.
 */
import { expect, test, vi } from 'vitest';
import { json } from '#lib/testing.ts';
import { chunkedUpload } from './chunked-upload.ts';

/**
 * Has to equal the part size in chunked-upload.ts, or the expected parts no longer fit.
 */
const CHUNK = 50 * 1024 * 1024;

/** As large as it says, though nothing is in it */
const fileOf = (size: number) =>
	({
		size,
		// Cuts the end off at the size, as a real Blob does, so the last part may be shorter.
		slice: (first: number, end: number) => ({ size: Math.min(end, size) - first })
	}) as Blob;

/** Each answer is a status, or none for a lost connection. */
function send(size: number, answers: (number | null)[]) {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	const parts: [first: number, size: number][] = [];
	const pauses: number[] = [];
	const end = new AbortController();
	const upload = chunkedUpload(
		{ file: fileOf(size), uploadUrl: '/upload', signal: end.signal },
		{
			send: async (_, { bytes, first }) => {
				parts.push([first, (bytes as Blob).size]);
				const status = answers.shift()!;
				if (status === null) throw new TypeError('Failed to fetch');
				return status === 308 ? new Response(null, { status }) : json({ uuid: 'a-b' }, status);
			},
			delay: async (ms) => pauses.push(ms)
		}
	);
	return { upload, parts, pauses, end };
}

const whole: [number, number] = [0, CHUNK];
const lastByte: [number, number] = [CHUNK, 1];

// The last two columns are the parts and the pauses. A lost connection and a 503 repeat the same
// byte after 2000 and 4000 ms.
test.each([
	['one part', CHUNK, [201], { uuid: 'a-b' }, [whole], []],
	['a byte too many', CHUNK + 1, [200, 200], { uuid: 'a-b' }, [whole, lastByte], []],
	['an end without a word', CHUNK + 1, [308, 308], {}, [whole, lastByte], []],
	['nothing to send', 0, [], {}, [], []],
	[
		'in the third try',
		CHUNK + 1,
		[308, null, 503, 200],
		{ uuid: 'a-b' },
		[whole, lastByte, lastByte, lastByte],
		[2000, 4000]
	]
])('a file arrives: %s', async (_, size, answers, result, parts, pauses) => {
	const sent = send(size, answers);
	expect(await sent.upload).toEqual(result);
	expect([sent.parts, sent.pauses]).toEqual([parts, pauses]);
});

test('after three failures of a part no further one is sent', async () => {
	// Any kind of failure counts as a try, and the second part is never begun.
	const { upload, parts } = send(CHUNK * 3, [500, 401, null]);
	await expect(upload).rejects.toThrow('Chunk upload failed after 3 attempts');
	expect(parts).toEqual([whole, whole, whole]);
});

test('an upload that was ended is not tried again', async () => {
	const { upload, parts, end } = send(CHUNK, [null, 200]);
	// The first try has already been sent here, but its failure is not yet handled, so the reason
	// of the abort must win over a retry.
	end.abort(new Error('Signed out'));
	await expect(upload).rejects.toThrow('Signed out');
	expect(parts).toHaveLength(1);
});
