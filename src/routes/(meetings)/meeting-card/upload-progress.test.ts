import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import type { MediaProcessingStatus } from '#lib/meetings/media-status.ts';

vi.mock('$app/navigation', () => ({ goto: vi.fn() }));
const { UploadProgress } = await import('./upload-progress.svelte.ts');

beforeEach(() => {
	vi.useFakeTimers();
	vi.spyOn(console, 'debug').mockImplementation(() => {});
	localStorage.clear();
});
afterEach(() => vi.useRealTimers());

type Answer = MediaProcessingStatus | Error;

/** Follows an upload whose last answer repeats itself. */
function follow(answers: Answer[], key: string | null = '7') {
	if (key) localStorage.setItem('lastDocumentId', key);
	const asked: string[] = [];
	const pages: string[] = [];
	const progress = new UploadProgress({
		fetchStatus: async (key) => {
			asked.push(key);
			const answer = answers.length > 1 ? answers.shift()! : answers[0]!;
			if (answer instanceof Error) throw answer;
			return answer;
		},
		startAgain: async () => {},
		open: (page) => pages.push(page)
	});
	return { progress, asked, pages, stop: progress.start() };
}

const seconds = (count: number) => vi.advanceTimersByTimeAsync(count * 1000 + 10);
const broken = new ApiError('HTTP 500', 500);

test('an upload is followed by its public id, to its meeting', async () => {
	const { progress, asked, pages } = follow([
		{ status: 'transcribing', uuid: 'a-b' },
		{ status: 'transcribed' },
		{ status: 'completed' }
	]);
	await seconds(0);
	expect(progress.stage).toMatchObject({ label: 'Transcribing', percentage: 60 });
	await seconds(3);
	expect(progress.stage).toMatchObject({ label: 'Initializing', percentage: 5 });
	await seconds(3);
	expect([progress.completed, progress.processing, pages]).toEqual([true, false, []]);
	await seconds(10);
	expect([asked, pages]).toEqual([['7', 'a-b', 'a-b'], ['/meeting/a-b']]);
});

test.each([
	['no upload', [{}], null, 'No document information found. Please try uploading again.', true],
	['five refusals', [broken], '7', 'HTTP 500', true],
	[
		'a lost connection',
		[new ConnectionError()],
		'7',
		'Failed to communicate with the server. Please check your connection and try again.',
		true
	],
	['a failure', [{ status: 'failed', error_message: 'No sound' }], '7', 'No sound', false]
])('it ends with %s', async (_, answers: Answer[], key, error, processing) => {
	const { progress, asked } = follow(answers, key);
	await seconds(30);
	expect(progress).toMatchObject({ failed: true, error, processing });
	const count = asked.length;
	await seconds(30);
	expect(asked).toHaveLength(count);
});

test('a good answer makes up for the failures before it', async () => {
	const four = [broken, broken, broken, broken];
	const { progress } = follow([...four, { status: 'processing' }, ...four, {}]);
	await seconds(40);
	expect(progress.failed).toBe(false);
});

test('who leaves after the end is taken nowhere', async () => {
	const { pages, stop } = follow([{ status: 'completed', meeting_id: 9 }]);
	await seconds(1);
	stop();
	await seconds(5);
	expect(pages).toEqual([]);
});

test('a failed upload can be processed again', async () => {
	const { progress, pages } = follow([
		{ status: 'failed' },
		{ status: 'completed', meeting_id: 9 }
	]);
	await seconds(0);
	expect(progress.error).toBe('Processing failed');
	await progress.retry();
	expect(progress).toMatchObject({ failed: false, processing: true, error: '' });
	await seconds(5);
	expect(pages).toEqual(['/meeting/9']);
});
