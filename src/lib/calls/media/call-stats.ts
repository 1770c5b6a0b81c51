/*
 * Reduces the browser's WebRTC reports to small samples of a call's sound, keeps a limited series
 * of them for the tab and puts it into words. `readAudioStatsSample` makes a sample, `withSample`
 * adds it and `persistCallStats` stores the series. For display, `callStatsRows` compares each
 * sample with the one before, and the summary and the text build on those rows. The counts are
 * running totals, so the series must be in order of time: totals come from the last sample,
 * changes from neighbours.
 */
import { session } from '../../storage.ts';

const STATS_KEY = 'ql_call_stats';
/** 20 minutes at one sample in 5 s */
const MOST_SAMPLES = 240;
/**
 * Turns concealed samples into seconds: 12,000 of them are 0.25 s.
 */
const SAMPLE_RATE = 48_000;

/**
 * The list both picks the fields at run time and forms the sample's type, so a name added here
 * reaches both.
 */
const inboundFields = [
	'packetsReceived',
	'packetsLost',
	'jitter',
	'jitterBufferDelay',
	'jitterBufferEmittedCount',
	'concealedSamples',
	'concealmentEvents',
	'bytesReceived'
] as const;
const outboundFields = ['packetsSent', 'bytesSent', 'targetBitrate'] as const;

type Fields<Names extends readonly string[]> = Record<Names[number], number | null>;

/** How the sound of a call did up to one moment, as the browser counts it. */
export type CallStatsSample = {
	/** Whole seconds since the call's statistics began */
	t: number;
	/**
	 * Null when there was no audio report in this direction; a single field is null when the
	 * browser gave no usable number.
	 */
	inbound: Fields<typeof inboundFields> | null;
	outbound: Fields<typeof outboundFields> | null;
};

type Report = { type: string; kind?: string; mediaType?: string } & Record<string, unknown>;

/**
 * Null keeps "unknown" apart from a real 0. NaN and Infinity would turn into null in the stored
 * JSON anyway.
 */
const finite = (value: unknown): number | null =>
	typeof value === 'number' && Number.isFinite(value) ? value : null;

/** Null when there is no sound in either direction. */
export function readAudioStatsSample(reports: Report[], t: number): CallStatsSample | null {
	function pick<Names extends readonly string[]>(type: string, names: Names): Fields<Names> | null {
		// Audio is recognised by either property. With several matching reports, the first one
		// counts.
		const report = reports.find(
			(report) => report.type === type && (report.kind === 'audio' || report.mediaType === 'audio')
		);
		if (!report) return null;
		return Object.fromEntries(names.map((name) => [name, finite(report[name])])) as Fields<Names>;
	}
	const inbound = pick('inbound-rtp', inboundFields);
	const outbound = pick('outbound-rtp', outboundFields);
	// A report whose fields are all null is still an object, so it makes a sample.
	return inbound || outbound ? { t, inbound, outbound } : null;
}

/** The samples with a new one, the oldest dropped beyond the limit. */
export const withSample = (samples: CallStatsSample[], sample: CallStatsSample) =>
	[...samples, sample].slice(-MOST_SAMPLES);

export const persistCallStats = (samples: CallStatsSample[]) =>
	session.set(STATS_KEY, JSON.stringify(samples));

/** The last call of this tab, also after a reload. */
export function loadPersistedCallStats(): CallStatsSample[] {
	const stored = session.getJson(STATS_KEY);
	// Nothing stored, or something other than a list, counts as no samples.
	return Array.isArray(stored) ? stored : [];
}

/**
 * Unknown on either side gives null, not 0, so a gap in the figures doesn't pass for a quiet
 * interval.
 */
const difference = (value: number | null | undefined, before: number | null | undefined) =>
	value == null || before == null ? null : value - before;

export function callStatsRows(samples: CallStatsSample[]) {
	return samples.map(({ t, inbound, outbound }, i) => {
		// The first row has no predecessor, so its differences are null and are shown as n/a.
		const before = samples[i - 1]?.inbound;
		const jitter = inbound?.jitter;
		return {
			t,
			received: inbound?.packetsReceived ?? null,
			lost: inbound?.packetsLost ?? null,
			lostDelta: difference(inbound?.packetsLost, before?.packetsLost),
			jitterMs: jitter == null ? null : Math.round(jitter * 1000),
			concealed: inbound?.concealedSamples ?? null,
			concealedDelta: difference(inbound?.concealedSamples, before?.concealedSamples),
			events: inbound?.concealmentEvents ?? null,
			bytesSent: outbound?.bytesSent ?? null,
			targetBitrate: outbound?.targetBitrate ?? null
		};
	});
}

/**
 * `Math.max` of nothing is -Infinity, hence null when no value is known.
 */
const largest = (values: (number | null)[]): number | null => {
	const known = values.filter((value) => value !== null);
	return known.length ? Math.max(...known) : null;
};

const rounded = (value: number, decimals: number) =>
	Math.round(value * 10 ** decimals) / 10 ** decimals;

export function computeLossPercent(sample: CallStatsSample | undefined): number | null {
	const { packetsLost = null, packetsReceived = null } = sample?.inbound ?? {};
	if (packetsLost === null || packetsReceived === null) return null;
	// Without packets the share would be 0 / 0, so it is null. 3 lost and 297 received make 3 /
	// 300, or 1%.
	const sum = packetsLost + packetsReceived;
	return sum > 0 ? rounded((packetsLost / sum) * 100, 1) : null;
}

export function summarizeCallStats(samples: CallStatsSample[]) {
	const rows = callStatsRows(samples);
	const last = samples.at(-1);
	const totalConcealed = last?.inbound?.concealedSamples ?? null;
	return {
		samples: samples.length,
		totalLost: last?.inbound?.packetsLost ?? null,
		lossPercent: computeLossPercent(last),
		totalConcealed,
		concealedSeconds: totalConcealed === null ? null : rounded(totalConcealed / SAMPLE_RATE, 2),
		concealmentEvents: last?.inbound?.concealmentEvents ?? null,
		worstJitterMs: largest(rows.map((row) => row.jitterMs)),
		worstConcealedDelta: largest(rows.map((row) => row.concealedDelta)),
		/** Counters only grow within one call */
		monotonic: rows.every((row) => (row.concealedDelta ?? 0) >= 0)
	};
}

/**
 * Compares with null alone, so a count of 0 is shown as 0.
 */
const shown = (value: number | null, suffix = '') => (value === null ? 'n/a' : `${value}${suffix}`);

export function formatCallStats(samples: CallStatsSample[]): string {
	// The heading reads the last sample, so an empty series has to end here.
	if (!samples.length) return 'no samples yet';
	const sum = summarizeCallStats(samples);
	const heading = [
		`samples ${sum.samples} over ${samples.at(-1)!.t}s`,
		`lost ${shown(sum.totalLost)}${sum.lossPercent === null ? '' : ` (${sum.lossPercent}%)`}`,
		`concealed ${shown(sum.totalConcealed)}${sum.concealedSeconds === null ? '' : ` (~${sum.concealedSeconds}s invented)`}`,
		`events ${shown(sum.concealmentEvents)}`,
		`worst jitter ${shown(sum.worstJitterMs, ' ms')}`,
		`worst interval +${shown(sum.worstConcealedDelta)} concealed`,
		sum.monotonic ? 'monotonic' : 'NOT MONOTONIC: this is not one call'
	];
	const lines = callStatsRows(samples).map(
		(row) =>
			`  ${row.t}s recv ${shown(row.received)} lost ${shown(row.lost)} (+${shown(row.lostDelta)})` +
			` jitter ${shown(row.jitterMs, 'ms')}` +
			` concealed ${shown(row.concealed)} (+${shown(row.concealedDelta)})`
	);
	return [heading.join(' · '), ...lines].join('\n');
}
