/*
 * Checks the way from raw browser reports to samples, their summary in words and the limit on
 * their number, and also that the failure report for support keeps the token out.
 */
import { expect, test } from 'vitest';
import { describeCallFailure, formatCallFailure } from '../call-failure.ts';
import {
	formatCallStats,
	readAudioStatsSample,
	summarizeCallStats,
	withSample
} from './call-stats.ts';

/**
 * The assertion holds even for empty fields: an inbound audio report gives a sample whose values
 * are all null.
 */
const sample = (t: number, inbound: Record<string, number>) =>
	readAudioStatsSample([{ type: 'inbound-rtp', kind: 'audio', ...inbound }], t)!;

test('a sample is about sound, in either direction', () => {
	expect(readAudioStatsSample([{ type: 'inbound-rtp', kind: 'video' }], 0)).toBeNull();
	// `mediaType` serves as well as `kind`, and both a NaN and a missing field are read as null.
	const sent = { type: 'outbound-rtp', mediaType: 'audio', packetsSent: 4, bytesSent: NaN };
	expect(readAudioStatsSample([sent], 5)).toEqual({
		t: 5,
		inbound: null,
		outbound: { packetsSent: 4, bytesSent: null, targetBitrate: null }
	});
});

test('a series is summed up in words', () => {
	const samples = [
		sample(0, { packetsReceived: 100, packetsLost: 0, jitter: 0.0234, concealedSamples: 0 }),
		sample(5, { packetsReceived: 297, packetsLost: 3, jitter: 0.01, concealedSamples: 48_000 })
	];
	// 3 lost of 297 + 3 packets is 1%, 48000 concealed samples are one second, and a jitter of
	// 0.0234 s is 23 ms.
	expect(formatCallStats(samples)).toBe(
		'samples 2 over 5s · lost 3 (1%) · concealed 48000 (~1s invented) · events n/a · ' +
			'worst jitter 23 ms · worst interval +48000 concealed · monotonic\n' +
			'  0s recv 100 lost 0 (+n/a) jitter 23ms concealed 0 (+n/a)\n' +
			'  5s recv 297 lost 3 (+3) jitter 10ms concealed 48000 (+48000)'
	);
	// Reversed, the concealed count falls from 48000 to 0, a difference of -48000.
	expect(summarizeCallStats(samples.reverse()).monotonic).toBe(false);
	expect(formatCallStats([])).toBe('no samples yet');
});

test('only the last 20 minutes are kept', () => {
	// The series holds t = 0 to 239, which is just full, so the next sample pushes out t = 0.
	const series = Array.from({ length: 240 }, (_, t) => sample(t, {}));
	const longer = withSample(series, sample(240, {}));
	expect([longer.length, longer[0]!.t]).toEqual([240, 1]);
});

test('a report for support names everything but the token', () => {
	const failure = describeCallFailure('connect', 'no luck', {
		callId: 4,
		wsUrl: 'wss://media.test/rtc?access_token=secret',
		iceServerCount: 2,
		mediaPath: null,
		ringAudio: 'idle'
	});
	expect(failure).toMatchObject({ name: 'string', message: 'no luck', stack: null });
	const text = formatCallFailure(failure);
	expect(text).toContain('livekit:   media.test/rtc\nice:       2 server(s)\npath:      never');
	expect(text).not.toContain('secret');
});
