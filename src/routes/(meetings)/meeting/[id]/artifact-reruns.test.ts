import { beforeEach, expect, test, vi } from 'vitest';
import { ArtifactReruns } from './artifact-reruns.svelte.ts';
import type { DocumentStatus } from './document-stream.ts';
import type { OpenMeeting } from './open-meeting.svelte.ts';
import type { Rerun } from './requests.ts';

beforeEach(() => {
	vi.useFakeTimers();
	return () => vi.useRealTimers();
});

function world(answer: Rerun | Error) {
	const streams: { tell: (status: DocumentStatus) => void; lose: () => void; open: boolean }[] = [];
	const refreshAfterChange = vi.fn(async () => true);
	const loadActionPoints = vi.fn(async () => {});
	const rerun = vi.fn(async () => {
		if (answer instanceof Error) throw answer;
		return answer;
	});
	const reruns = new ArtifactReruns({ id: '5', refreshAfterChange } as unknown as OpenMeeting, {
		loadActionPoints,
		rerun,
		follow: (_id, tell, lose) => {
			const stream = { tell, lose, open: true };
			streams.push(stream);
			return () => (stream.open = false);
		}
	});
	return { reruns, streams, rerun, refreshAfterChange, loadActionPoints };
}

test('a rerun is followed until the new texts are there', async () => {
	const { reruns, streams, rerun, refreshAfterChange } = world({ document_id: 3 });
	await Promise.all([reruns.rerunSummary(), reruns.rerunSummary()]);
	expect(rerun).toHaveBeenCalledOnce();
	expect(reruns.summary.message).toBe('Summary refresh queued. Waiting for updates...');
	const [stream] = streams;
	stream!.tell({ state: 'processing', step: 'extracting_actions' });
	expect(reruns.actionPoints).toMatchObject({ busy: true, message: 'Extracting action points...' });
	stream!.tell({ state: 'completed' });
	expect(reruns.summary).toMatchObject({
		busy: false,
		message: 'Summary and action points updated!'
	});
	expect(reruns.actionPoints).toMatchObject({ busy: false, message: '' });
	expect(refreshAfterChange).toHaveBeenCalledOnce();

	// The next one opens a stream of its own before the first has closed
	await reruns.rerunSummary();
	vi.advanceTimersByTime(2000);
	expect(streams.map(({ open }) => open)).toEqual([false, true]);
	reruns.stop();
	expect(streams[1]!.open).toBe(false);
});

test('a stream that is lost for good, or that fails, frees both buttons', async () => {
	const { reruns, streams, refreshAfterChange } = world({ document_id: 3 });
	await reruns.rerunSummary();
	await reruns.rerunActionPoints();
	streams[1]!.lose();
	expect([reruns.summary.busy, reruns.actionPoints.busy]).toEqual([false, false]);
	expect(refreshAfterChange).toHaveBeenCalledOnce();

	await reruns.rerunActionPoints();
	streams[2]!.tell({ state: 'failed' });
	expect(reruns.error).toBe('Processing failed. Please try again.');
	expect(reruns.actionPoints.busy).toBe(false);
	expect(streams[2]!.open).toBe(false);
});

test('without a document there is nothing to follow', async () => {
	const { reruns, loadActionPoints } = world({ note: 'Queued for tonight' });
	await reruns.rerunSummary();
	expect(reruns.summary).toMatchObject({ busy: false, message: 'Queued for tonight' });
	await reruns.rerunActionPoints();
	expect(reruns.actionPoints.busy).toBe(false);
	vi.advanceTimersByTime(4000);
	expect(loadActionPoints).toHaveBeenCalledOnce();
});

test('a refused rerun says so and can be tried again', async () => {
	const { reruns } = world(new Error());
	await reruns.rerunSummary();
	expect([reruns.error, reruns.summary.busy]).toEqual([
		'Failed to rerun summary. Please try again.',
		false
	]);
});
