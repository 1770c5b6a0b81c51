import { beforeEach, expect, test, vi } from 'vitest';
import { ConnectionError } from '#lib/api/refusal.ts';
import type { FeedbackChange, FeedbackReport } from '#lib/feedback/feedback.ts';
import { deferred } from '#lib/testing.ts';
import { FeedbackQueue } from './feedback-queue.svelte.ts';
import { pageLink } from './page-link.ts';

const report = (details: Partial<FeedbackReport> = {}) =>
	({ id: 1, status: 'new', admin_notes: null, ...details }) as FeedbackReport;

const listFeedback = vi.fn(async (_filter?: object) => [report()]);
const updateFeedback = vi.fn(async (_id: number, change: FeedbackChange) => report(change));
const getFeedbackCounts = vi.fn().mockRejectedValue(new Error('Could not load feedback counts.'));

let queue: FeedbackQueue;

beforeEach(async () => {
	sessionStorage.clear();
	listFeedback.mockReset().mockImplementation(async () => [report()]);
	updateFeedback.mockReset().mockImplementation(async (_id, change) => report(change));
	queue = new FeedbackQueue({ listFeedback, updateFeedback, getFeedbackCounts });
	await queue.load();
});

test('status changes go out one after another, and a failure shows the last stored one', async () => {
	const first = deferred<FeedbackReport>();
	updateFeedback.mockReturnValueOnce(first.promise);
	const changes = [queue.setStatus(1, 'triaged'), queue.setStatus(1, 'in_progress')];
	expect(queue.reports[0]!.status).toBe('in_progress');
	await vi.waitFor(() => expect(updateFeedback).toHaveBeenCalledTimes(1));

	updateFeedback.mockRejectedValueOnce(new Error('No'));
	first.resolve(report());
	await Promise.all(changes);
	expect(updateFeedback.mock.calls.map(([, { status }]) => status)).toEqual([
		'triaged',
		'in_progress'
	]);
	expect(queue.reports[0]!.status).toBe('triaged');
	expect(queue.changesOf(1).saving).toMatchObject({ state: 'error', error: 'No' });
});

test('a look that is answered after a save takes no note back', async () => {
	const late = deferred<FeedbackReport[]>();
	listFeedback.mockReturnValueOnce(late.promise);
	const look = queue.read(1);
	await queue.saveNote(1, 'Mine');
	late.resolve([report({ status: 'triaged' })]);
	await look;
	expect(queue.reports).toEqual([report({ status: 'triaged', admin_notes: 'Mine' })]);
});

test.each([
	['is read again', [[report({ status: 'resolved' })]], true, 1],
	['is sent anew when the report is still open', [[], []], false, 2],
	['is looked for when nothing could be read', [null, [report({ status: 'resolved' })]], false, 1]
] as const)('a resolution without an answer %s', async (_name, readings, atOnce, mails) => {
	updateFeedback.mockRejectedValueOnce(new ConnectionError());
	for (const reading of readings)
		if (reading) listFeedback.mockResolvedValueOnce([...reading]);
		else listFeedback.mockRejectedValueOnce(new ConnectionError());
	expect(await queue.resolve(1, ' Done ', true)).toBe(atOnce);
	if (!atOnce) expect(await queue.resolve(1, ' Done ', true)).toBe(true);
	expect(updateFeedback).toHaveBeenCalledTimes(mails);
	expect(updateFeedback).toHaveBeenCalledWith(1, {
		status: 'resolved',
		resolution_note: 'Done',
		notify: true
	});
	expect(queue.reports[0]!.status).toBe('resolved');
});

test('a list that was read before a note was saved does not bring the old one back', async () => {
	const older = deferred<FeedbackReport[]>();
	listFeedback.mockReturnValueOnce(older.promise);
	const loading = queue.load();
	await queue.saveNote(1, ' Seen twice ');
	older.resolve([report()]);
	await loading;
	expect(queue.reports[0]!.admin_notes).toBe('Seen twice');
});

test.each([
	['Seen twice', true],
	['Something older', false]
])('a note without an answer is read again: %j', async (admin_notes, isSaved) => {
	updateFeedback.mockRejectedValueOnce(new ConnectionError());
	listFeedback.mockResolvedValueOnce([report({ admin_notes })]);
	const saving = queue.saveNote(1, 'Seen twice');
	if (isSaved) await saving;
	else await expect(saving).rejects.toThrow(ConnectionError);
	expect(queue.reports[0]!.admin_notes).toBe(isSaved ? 'Seen twice' : null);
});

const here = location.origin;

test.each([
	[`${here}/tasks?view=all`, '/tasks', `${here}/tasks?view=all`],
	['javascript:alert(1)', '/tasks', '/tasks'],
	[`blob:${here}/1`, '', null],
	['https://evil.test/', '//evil.test', null],
	['', 'javascript:alert(1)', null]
])('a report from %j and %j links to %j', (page_url, page_path, link) => {
	expect(pageLink({ page_url, page_path })).toBe(link);
});
