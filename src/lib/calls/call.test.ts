/*
 * Checks the plain functions behind a call against fixed inputs: merging news, wording ends and
 * failures, the clock, the media path and the decision after a reload. Most tests spread and vary
 * `call`, an accepted call that this side placed, and the time is passed in as `now` where it
 * counts. The tables put the expected result last, except the one about reloads, which leads with
 * the decision.
 */
import { expect, test } from 'vitest';
import {
	calleeNotReachableName,
	callElapsedSeconds,
	callEndText,
	formatClock,
	isActiveElsewhere,
	mergeCall,
	type Call
} from './call.ts';
import { describePath } from './media/media-monitor.ts';
import { disconnectText, joinFailureText } from './connection/disconnect.ts';
import { inheritMuted } from './media/call-media.svelte.ts';
import { readRecord, resumeDecision } from './connection/resume.ts';

const call: Call = { id: 7, status: 'accepted', is_caller: true, other_party: 'Bo' };

test.each([
	['failed', false, 'The call failed.'],
	['failed', true, 'The call failed.'],
	['declined', true, 'Call declined.'],
	['missed', true, 'No answer.'],
	['declined', false, null],
	['missed', false, null],
	['ended', true, null]
] as const)('a call that is %s (caller: %s) ends with %s', (status, isCaller, text) => {
	// The callee reads nothing about a declined or missed call; a failure is worded the same for
	// both sides.
	expect(callEndText(status, isCaller)).toBe(text);
});

test('news change what they name, and nothing else', () => {
	const held = { ...call, answered_at: '2026-01-01T10:00:00', token: 'secret', self_muted: false };
	// `toBe` compares identity: news that changes nothing must give back the held object itself,
	// even if the news is a copy.
	expect(mergeCall(held, { ...held })).toBe(held);
	expect(mergeCall(held, { id: 7, status: 'accepted', is_caller: true })).toBe(held);
	// Null wipes `answered_at` but not the name, which falls back to "Bo"; `token` and
	// `self_muted` are absent from this news and stay.
	expect(mergeCall(held, { ...call, other_party: null, answered_at: null })).toEqual({
		...held,
		answered_at: null
	});
	expect(mergeCall(held, { ...held, self_video: true })).toMatchObject({
		self_video: true,
		token: 'secret'
	});
});

test.each([
	[{ ...call, active_device_id: 'phone' }, true],
	[{ ...call, active_device_id: 'here' }, false],
	[{ ...call, active_device_id: '' }, false],
	[{ ...call, active_device_id: 'phone', status: 'ringing' as const }, false]
])('a call on device $active_device_id is elsewhere: %s', (call, elsewhere) => {
	// An empty device id counts as no device, and a call that still rings is not elsewhere
	// whatever device it names.
	expect(isActiveElsewhere(call, 'here')).toBe(elsewhere);
});

test('who can’t be reached is named', () => {
	expect(calleeNotReachableName({ ...call, rang_devices: 0 })).toBe('Bo');
	expect(calleeNotReachableName({ ...call, rang_devices: 0, other_party: ' ' })).toBe('They');
	expect(calleeNotReachableName({ ...call, rang_devices: 1 })).toBeNull();
	// An unknown number of devices is not zero, so nobody is reported as unreachable.
	expect(calleeNotReachableName(call)).toBeNull();
});

test('the clock counts from the backend’s time, which without a zone is UTC', () => {
	// 65.9 s after the answer, which is rounded down to 65.
	const now = Date.parse('2026-01-01T10:01:05.900Z');
	expect(callElapsedSeconds('2026-01-01T10:00:00', now)).toBe(65);
	// 11:00 at +01:00 is the same moment as 10:00 UTC.
	expect(callElapsedSeconds('2026-01-01T11:00:00+01:00', now)).toBe(65);
	// An answer time in the future is held at 0 instead of counting backwards.
	expect(callElapsedSeconds('2026-01-01T12:00:00Z', now)).toBe(0);
	expect(callElapsedSeconds('soon', now)).toBeNull();
	expect([59.9, -3, 4500].map(formatClock)).toEqual(['0:59', '0:00', '75:00']);
});

test.each([
	['could not establish pc connection', 'Could not connect the call media.'],
	['ICE failed', 'Could not connect the call media.'],
	['Requested device not found', 'Requested device not found']
])('a join that fails with "%s" says "%s"', (message, text) => {
	// The pattern matches whole words only: "device" contains "ice", yet the third message comes
	// through unchanged.
	expect(joinFailureText(new Error(message))).toContain(text);
	expect(joinFailureText(new TypeError(message))).toBe('Could not connect the call.');
});

test.each([
	[undefined, 'Lost the call media.'],
	[9, 'Lost the connection to the call server.'],
	[14, 'Lost the call media.']
])('a connection that ends for reason %s says "%s"', (reason, text) => {
	// A missing reason and one outside the known lists, such as 14, both count as lost media.
	expect(disconnectText(reason)).toContain(text);
});

test('a room that simply ended says nothing', () => {
	expect([1, 5, 10].map(disconnectText)).toEqual([null, null, null]);
});

test.each([
	['handoff', true, false, false],
	['handoff', false, undefined, false],
	['reconnect', true, false, true],
	['reconnect', false, true, true],
	['reconnect', false, null, false]
] as const)('%s, muted here %s, there %s: muted %s', (heir, held, reported, muted) => {
	// In these cases a handoff starts unmuted, while a reconnect stays muted as soon as either
	// side says so.
	expect(inheritMuted(heir, held, reported)).toBe(muted);
});

test('the media path names a relay on either side', () => {
	const reports = [
		{ id: 'a', type: 'local-candidate', candidateType: 'host' },
		{ id: 'b', type: 'remote-candidate', candidateType: 'relay' },
		{
			id: 'p',
			type: 'candidate-pair',
			state: 'succeeded',
			nominated: true,
			localCandidateId: 'a',
			remoteCandidateId: 'b'
		}
	];
	expect(describePath(reports)).toBe('TURN relay (host ↔ relay)');
	// Candidates without a succeeded pair give no path.
	expect(describePath(reports.slice(0, 2))).toBeNull();
});

const now = 1_000_000;
const record = { callId: 7, at: now - 11_000, deviceId: 'here', attempt: 1 };

test.each([
	['resume', record, call],
	['resume', record, { ...call, active_device_id: 'here' }],
	['offer', { ...record, attempt: 2 }, call],
	['offer', { ...record, at: now - 13_000 }, call],
	['offer', { ...record, at: now + 1 }, call],
	['ignore', { ...record, deviceId: 'phone' }, call],
	['ignore', record, { ...call, active_device_id: 'phone' }],
	['ignore', record, { ...call, status: 'ringing' as const }],
	['ignore', record, undefined],
	['ignore', null, call]
] as const)('after a reload: %s', (decision, record, live) => {
	// A note from another device, or a call that is gone, not accepted or held elsewhere, is
	// ignored. Of the rest, a first attempt 11 s old resumes, while a second attempt, an age of 13
	// s or a time in the future only leads to an offer.
	expect(resumeDecision(record, live, 'here', now)).toBe(decision);
});

test('a damaged note about the last call is none', () => {
	// A bad attempt count falls back to 0, whereas a bad id, time or device voids the whole note.
	expect(readRecord({ ...record, attempt: 'x' })).toEqual({ ...record, attempt: 0 });
	const broken = [{ callId: 0 }, { callId: 1.5 }, { at: '5' }, { deviceId: '' }];
	for (const part of broken) expect(readRecord({ ...record, ...part })).toBeNull();
});
