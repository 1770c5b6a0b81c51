import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApiError, ConnectionError } from '#lib/api/refusal.ts';
import type { Meeting } from '#lib/meetings/meeting.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';
import { Recording } from './recording.svelte.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** A recording whose backend answers these addresses, and refuses all others. */
function recordingOf(record: Partial<Meeting>, answers: Record<string, unknown>) {
	const asked: string[] = [];
	const meeting = { id: '5', record: { id: 5, ...record }, status: 'completed' } as OpenMeeting;
	const get = async (address: string) => {
		asked.push(address.replace('/api/v1', ''));
		const answer = answers[asked.at(-1)!] ?? new ApiError('Not found', 404);
		if (answer instanceof Error) throw answer;
		return answer;
	};
	return { recording: new Recording(meeting, get as never), asked };
}

const playback = { ready: true, url: '/new.mp4' };

test.each([
	['the playback answer', {}, { '/meetings/5/playback': { playback } }, '/new.mp4'],
	[
		'the record, while the playback is not ready',
		{ media: { media_url: '/old.mp4' } },
		{ '/meetings/5/playback': { ready: false, url: '/new.mp4' } },
		'/old.mp4'
	],
	[
		'the upload of an older meeting',
		{ href: '/media/a-b' },
		{ '/media/a-b/status': { hls_url: '/a' } },
		'/a'
	],
	['the upload of the same number', {}, { '/media/5': { media_url: '/b' } }, '/b']
])('the address comes from %s', async (_source, record, answers, url) => {
	const { recording } = recordingOf(record, answers);
	await recording.load();
	expect(recording.url).toBe(url);
});

test('a backend that is away is not taken for a missing recording', async () => {
	const { recording } = recordingOf({}, { '/media/5': new ConnectionError() });
	await recording.load();
	expect([recording.isUnreachable, recording.isMissing]).toEqual([true, false]);
	const gone = recordingOf({}, {}).recording;
	await gone.load();
	expect([gone.isUnreachable, gone.isMissing]).toEqual([false, true]);
});

test('a stuck player has the address looked up three times in all', async () => {
	const { recording, asked } = recordingOf({}, { '/meetings/5/playback': { ready: false } });
	void recording.refresh();
	void recording.refresh();
	await vi.advanceTimersByTimeAsync(1900);
	expect(asked).toHaveLength(1);
	await vi.advanceTimersByTimeAsync(200);
	expect(asked).toHaveLength(2);
	await vi.advanceTimersByTimeAsync(60_000);
	await recording.refresh();
	expect(asked).toHaveLength(3);
});
