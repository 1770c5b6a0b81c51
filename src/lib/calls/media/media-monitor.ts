import type { Room } from 'livekit-client';
import { readAudioStatsSample, type CallStatsSample } from './call-stats.ts';

export const CHECKING = 'checking…';
const UNKNOWN = 'unknown (could not read the media path)';

const PATH_PROBE_MS = 1000;
const MOST_PATH_PROBES = 15;
const SAMPLE_MS = 5000;

/** The room's connections for sending and receiving; the client doesn't offer them itself. */
export function callPeerConnections(room: Room) {
	const { publisher, subscriber } = room.engine?.pcManager ?? {};
	return { publisher, subscriber };
}

type Report = { id: string; type: string } & Record<string, unknown>;

const reportsOf = (stats?: RTCStatsReport) => [...(stats?.values() ?? [])] as Report[];

/** How sound and picture travel, or null while that isn't decided. */
export async function readMediaPath(room: Room): Promise<string | null> {
	const { publisher, subscriber } = callPeerConnections(room);
	return describePath(reportsOf(await (publisher ?? subscriber)?.getStats()));
}

export function describePath(reports: Report[]): string | null {
	const pair = reports.find(
		(report) =>
			report.type === 'candidate-pair' && report.state === 'succeeded' && report.nominated === true
	);
	if (!pair) return null;
	const typeOf = (id: unknown) => reports.find((report) => report.id === id)?.candidateType;
	const [near, far] = [typeOf(pair.localCandidateId), typeOf(pair.remoteCandidateId)];
	const kind = near === 'relay' || far === 'relay' ? 'TURN relay' : 'direct';
	return `${kind} (${near ?? '?'} ↔ ${far ?? '?'})`;
}

async function readSample(room: Room, t: number): Promise<CallStatsSample | null> {
	const { publisher, subscriber } = callPeerConnections(room);
	const reports = [
		...reportsOf(await subscriber?.getStats()),
		...reportsOf(await publisher?.getStats())
	];
	return readAudioStatsSample(reports, t);
}

/** Runs at once and then again and again, until it answers true or the signal ends it. */
function repeat(ms: number, signal: AbortSignal, run: () => Promise<boolean | void>) {
	const next = async () => {
		const done = await run().catch(() => false);
		if (!done && !signal.aborted) setTimeout(() => signal.aborted || void next(), ms);
	};
	void next();
}

type Options = {
	signal: AbortSignal;
	/** When the call's statistics began, in milliseconds */
	since: number;
	onPath: (path: string) => void;
	onSample: (sample: CallStatsSample) => void;
};

/** Finds out how the media travels, and keeps evidence of how it sounds. */
export function monitorMedia(room: Room, { signal, since, onPath, onSample }: Options) {
	onPath(CHECKING);
	let probes = 0;
	repeat(PATH_PROBE_MS, signal, async () => {
		const path = await readMediaPath(room).catch(() => null);
		const found = path ?? (++probes >= MOST_PATH_PROBES ? UNKNOWN : null);
		if (!found || signal.aborted) return false;
		onPath(found);
		return true;
	});
	repeat(SAMPLE_MS, signal, async () => {
		const sample = await readSample(room, Math.round((Date.now() - since) / 1000));
		if (sample && !signal.aborted) onSample(sample);
	});
}
