import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Meeting } from '#lib/meetings/meeting.ts';
import { deferred } from '#lib/testing.ts';
import { OpenMeeting } from './open-meeting.svelte.ts';
import { resolveMeetingStatus } from './processing.ts';

beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-03-05T12:00:00Z') }));
afterEach(() => void vi.useRealTimers());

test.each([
	['processing', 'completed', 'processing'],
	['completed', 'processing', 'processing'],
	['failed', 'transcribed', 'transcribed'],
	['failed', 'error', 'failed'],
	[null, 'error', 'error'],
	[null, null, 'initializing']
])('a %s meeting with %s media counts as %s', (meeting, media, status) =>
	expect(resolveMeetingStatus(meeting, media)).toBe(status)
);

/** A meeting whose requests the test answers, in whatever order. */
function open(first: Partial<Meeting>) {
	const asked: ReturnType<typeof deferred<Meeting | Error>>[] = [];
	const loadContent = vi.fn();
	const meeting = new OpenMeeting(
		'5',
		{ id: 5, ...first },
		{
			loadContent,
			requests: {
				fetchMeeting: async () => {
					const question = deferred<Meeting | Error>();
					asked.push(question);
					const answer = await question.promise;
					if (answer instanceof Error) throw answer;
					return answer;
				},
				readTeams: async () => [{ id: 3, name: 'Studio' }] as never
			}
		}
	);
	const close = meeting.open();
	const answer = async (at: number, record: Partial<Meeting> | Error) => {
		asked[at]!.resolve(record instanceof Error ? record : { id: 5, ...record });
		await vi.advanceTimersByTimeAsync(0);
	};
	return { meeting, close, asked, answer, loadContent };
}

const nextPoll = () => vi.advanceTimersByTimeAsync(5000);

test('a meeting at work turns into a finished one, which waits for no tab', async () => {
	const { meeting, asked, answer, loadContent } = open({ status: 'uploaded' });
	expect([meeting.view, meeting.step.name]).toEqual(['processing', 'initializing']);
	await answer(0, { status: 'transcribed' });
	expect(meeting.step.name).toBe('summarizing');
	await nextPoll();
	await answer(1, { status: 'completed' });
	expect([meeting.view, loadContent.mock.calls.length]).toEqual(['ready', 1]);
	await vi.advanceTimersByTimeAsync(60_000);
	expect(asked).toHaveLength(2);
});

test('a finished meeting opens ready and unasked, whatever its media says', async () => {
	const { meeting, asked, loadContent } = open({
		status: 'summarized',
		media: { status: 'processing' }
	});
	await nextPoll();
	expect([meeting.view, asked.length, loadContent.mock.calls.length]).toEqual(['ready', 0, 1]);
});

test('a slow old answer changes nothing', async () => {
	const { meeting, answer } = open({ status: 'processing' });
	void meeting.refresh();
	await answer(1, { status: 'completed' });
	await answer(0, { status: 'processing' });
	expect(meeting.view).toBe('ready');
});

test('a failed meeting that is worked on again is followed, and ends ready', async () => {
	const { meeting, answer } = open({ status: 'failed' });
	await answer(0, { status: 'failed', error: 'No sound' });
	expect(meeting.view).toBe('failed');
	void meeting.refresh();
	await answer(1, { status: 'processing' });
	expect(meeting.view).toBe('processing');
	await nextPoll();
	await answer(2, { status: 'completed' });
	expect(meeting.view).toBe('ready');
});

test('after three failures in a row nobody asks again', async () => {
	const { meeting, asked, answer } = open({ status: 'processing' });
	for (const at of [0, 1]) {
		await answer(at, new Error());
		await nextPoll();
	}
	await answer(2, { status: 'processing' });
	for (const at of [3, 4, 5]) {
		await nextPoll();
		expect(meeting.pollError).toBe('');
		await answer(at, new Error());
	}
	expect(meeting.pollError).toMatch('Error connecting to server.');
	void meeting.refresh();
	await answer(6, { status: 'processing' });
	await nextPoll();
	expect(asked).toHaveLength(7);
});

test('once closed, a meeting neither asks nor takes answers', async () => {
	const { meeting, close, asked, answer } = open({ status: 'processing' });
	close();
	await answer(0, { status: 'completed' });
	await nextPoll();
	expect([meeting.view, asked.length]).toEqual(['processing', 1]);
});

test.each([
	[{ updated_at: '2026-03-05T11:49:00' }, true],
	[{ updated_at: '2026-03-05T11:51:00', created_at: '2026-03-01T00:00:00' }, false],
	[{ created_at: '2026-03-01T00:00:00' }, true],
	[{}, false],
	[{ created_at: '2026-03-01T00:00:00', status: 'awaiting_recording' }, false]
])('%o is stuck: %s', (record, isStuck) =>
	expect(open({ status: 'processing', ...record }).meeting.isStuck).toBe(isStuck)
);

test('an answer to a question from before a change is out of date', async () => {
	const { meeting, answer } = open({ status: 'completed', name: 'Old' });
	void meeting.refresh();
	meeting.apply({ name: 'New' });
	await answer(0, { status: 'completed', name: 'Old' });
	expect(meeting.record.name).toBe('New');
	await answer(1, { status: 'completed', name: 'Newest' });
	expect(meeting.record.name).toBe('Newest');
});

test('the facts say who can see a meeting, and how long it is', async () => {
	const media = { media_type: 'audio', duration: 61.9 };
	const { meeting } = open({ status: 'completed', team_id: 3, media, date: '2026-02-01T10:00:00' });
	expect(meeting.access).toBe('Team');
	await vi.advanceTimersByTimeAsync(0);
	expect([meeting.access, meeting.duration, meeting.type, meeting.date]).toEqual([
		'Studio',
		'01:01',
		'Audio file',
		'01/02/2026'
	]);
	expect(open({}).meeting).toMatchObject({
		access: 'Private',
		duration: '--:--:--',
		type: 'Document',
		date: '05/03/2026'
	});
});
