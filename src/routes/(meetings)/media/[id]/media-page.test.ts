import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError } from '#lib/api/refusal.ts';
import type { MediaProcessingStatus } from '#lib/meetings/media-status.ts';
import { deferred } from '#lib/testing.ts';
import { MediaPage } from './media-page.svelte.ts';
import { stageOf } from './media-stages.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test.each([
	[{ status: 'uploaded' }, 10],
	[{ status: 'processing' }, 20],
	[{ status: 'processing', is_transcribing: true }, 30],
	[{ status: 'processing', is_transcribing: true, is_summarized: true }, 80],
	[{ status: 'transcribed', is_transcribed: true }, undefined]
])('%o is at %s percent', (media, percent) => expect(stageOf(media)?.percent).toBe(percent));

function open(id = '7') {
	const asked: ReturnType<typeof deferred<MediaProcessingStatus | Error>>[] = [];
	const onfinished = vi.fn();
	const page = new MediaPage(id, {
		onfinished,
		requests: {
			fetchMediaStatus: async () => {
				const question = deferred<MediaProcessingStatus | Error>();
				asked.push(question);
				const answer = await question.promise;
				if (answer instanceof Error) throw answer;
				return answer;
			},
			reprocessMedia: async () => ({})
		}
	});
	const close = page.open();
	const answer = async (at: number, media: MediaProcessingStatus | Error) => {
		asked[at]!.resolve(media);
		await vi.advanceTimersByTimeAsync(0);
	};
	return { page, close, asked, answer, onfinished };
}

const nextPoll = () => vi.advanceTimersByTimeAsync(3000);

test('what seemed stuck can still finish, and leads to its meeting', async () => {
	const { page, answer, onfinished, asked } = open();
	await answer(0, { status: 'processing', processing: false, title: 'Kickoff' });
	expect([page.view, page.title]).toEqual(['failed', 'Kickoff']);
	await nextPoll();
	await answer(1, { status: 'completed', meeting_id: 12 });
	expect([page.view, page.title]).toEqual(['ready', 'Kickoff']);
	await vi.advanceTimersByTimeAsync(2000);
	expect(onfinished).toHaveBeenCalledExactlyOnceWith('/meeting/12');
	await vi.advanceTimersByTimeAsync(30_000);
	expect(asked).toHaveLength(2);
});

test('who has left by then stays where they are', async () => {
	const { close, answer, onfinished } = open();
	await answer(0, { status: 'completed', meeting_id: 12 });
	close();
	await vi.advanceTimersByTimeAsync(5000);
	expect(onfinished).not.toHaveBeenCalled();
});

test('an answer from before a retry changes nothing', async () => {
	const { page, answer } = open();
	await answer(0, { status: 'processing', processing: false });
	await nextPoll();
	await page.retry();
	await answer(1, { status: 'failed' });
	expect(page.view).toBe('processing');
	await answer(2, { status: 'processing', is_transcribing: true });
	expect(page.stage.label).toBe('Extracting Audio');
});

test('five failed questions in a row end the waiting', async () => {
	const { page, answer, asked } = open();
	for (let at = 0; at < 5; at++) {
		expect(page.view).toBe('processing');
		await answer(at, new ApiError('Failed (HTTP 500)', 500));
		if (at < 4) await nextPoll();
	}
	expect([page.view, page.error]).toEqual(['failed', 'Failed (HTTP 500)']);
	await vi.advanceTimersByTimeAsync(30_000);
	expect(asked).toHaveLength(5);
});
