import { setTimeout as wait } from 'node:timers/promises';
import { Hono } from 'hono';
import { streamSSE } from 'hono/streaming';
import * as v from 'valibot';
import { followed, signedIn, type Signed } from '../accounts/sessions.ts';
import { logAiCall } from '../admin/ai-calls.ts';
import { bodyOf, refuse } from '../request.ts';
import { later } from '../store.ts';
import { findActionPoints } from './action-points.ts';
import { hasRecording, meetingFor, meetingTable, type MeetingRow, type Rerun } from './meetings.ts';
import { writeUpFor } from './write-ups.ts';
import { writeDecisions, writeInsights, writeMinutes, writeSummary } from './writing.ts';

const WRITING_MS = 1500;
const LOOK_MS = 100;
/** Whoever is hung up on calls again and hears everything twice */
const GOODBYE_MS = 3000;

const writers: Record<Rerun, (meeting: MeetingRow) => void> = {
	summary: (meeting) => {
		writeSummary(meeting);
		writeDecisions(meeting);
	},
	action_points: (meeting) => {
		findActionPoints(meeting);
		writeInsights(meeting);
	},
	meeting_minutes: writeMinutes
};

function logWriting(meeting: MeetingRow, artifact: Rerun) {
	const { segments, summary, meeting_minutes, points } = writeUpFor(meeting);
	const action_points = points.map(({ description }) => description).join('\n');
	const said = segments.map(({ text }) => text).join('\n');
	logAiCall(artifact, said, { summary, meeting_minutes, action_points }[artifact], WRITING_MS);
}

const writeNext = later('write something again', (id): void => {
	const meeting = meetingTable.get(id);
	const [artifact, ...others] = meeting?.rerunning ?? [];
	if (!meeting || !artifact) return;
	meeting.rerunning = others;
	if (others.length) void writeNext(WRITING_MS, id);
	writers[artifact](meeting);
	logWriting(meeting, artifact);
});

export const reruns = new Hono<Signed>();

const artifact = v.picklist(['summary', 'action_points', 'meeting_minutes']);

reruns.post('/api/v1/meetings/:id/artifacts/rerun', signedIn, async (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	const { artifacts } = await bodyOf(
		c,
		v.object({ artifacts: v.pipe(v.array(artifact), v.minLength(1)) })
	);
	if (!hasRecording(meeting)) refuse(409, 'Nothing has been recorded yet');
	const isUnderWay = meeting.rerunning.length > 0;
	meeting.rerunning = [...new Set([...meeting.rerunning, ...artifacts])];
	if (!isUnderWay) void writeNext(WRITING_MS, meeting.id);
	return c.json({ document_id: meeting.media_id ?? meeting.id }, 202);
});

const progress: Record<Rerun, { step: string; message: string }> = {
	summary: { step: 'summarization', message: 'Writing the summary...' },
	action_points: { step: 'action_points', message: 'Looking for action points...' },
	meeting_minutes: { step: 'meeting_minutes', message: 'Writing the minutes...' }
};

reruns.get('/api/v1/documents/:id/stream', followed, (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	return streamSSE(c, async (stream) => {
		const tell = (status: object) =>
			stream.writeSSE({ event: 'status', data: JSON.stringify(status) });
		await stream.writeSSE({ event: 'connected', data: 'ok' });
		let told: Rerun | undefined;
		while (!stream.aborted) {
			const artifact = meetingTable.get(meeting.id)?.rerunning[0];
			if (!artifact) break;
			if (artifact !== told) await tell({ state: 'processing', ...progress[artifact] });
			told = artifact;
			await wait(LOOK_MS);
		}
		await tell({ state: 'completed' });
		for (const end = Date.now() + GOODBYE_MS; Date.now() < end && !stream.aborted;)
			await wait(LOOK_MS);
	});
});
