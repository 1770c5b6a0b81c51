import { Hono } from 'hono';
import type { LiveOpsSnapshot, ProcessingDocument } from '../../src/lib/admin/live-ops.ts';
import { signedIn, superuser, type Signed } from '../accounts/sessions.ts';
import { captureTable } from '../capture/captures.ts';
import { isAtWork } from '../media/processing.ts';
import { mediaOf, meetingTable } from '../meetings/meetings.ts';
import { people } from '../world.ts';
import { openStreams, whoIsOnline } from './presence.ts';

/** Each capture, and each part of a meeting that is written, is a task. */
function queue(uploads: number): LiveOpsSnapshot['queue'] {
	const quick = captureTable.list(({ status }) => status === 'processing').length;
	const rewritten = meetingTable.list(({ rerunning }) => rerunning.length > 0);
	const parts = rewritten.reduce((sum, { rerunning }) => sum + rerunning.length, 0);
	const batch = uploads + parts;
	// A meeting's parts are written one after another
	const reserved = parts - rewritten.length;
	const total = quick + batch;
	return { active: total - reserved, reserved, quick, batch, total };
}

function snapshot(): LiveOpsSnapshot {
	const online_users = whoIsOnline().flatMap(([id, { path, at }]) => {
		const person = people.get(id);
		if (!person) return [];
		const { username, email } = person;
		return { user_id: id, username, email, last_path: path, last_seen: new Date(at).toISOString() };
	});
	const processing_documents = meetingTable.list(isAtWork).map((meeting): ProcessingDocument => {
		const media = mediaOf(meeting);
		return {
			document_id: media?.id ?? meeting.id,
			title: meeting.name,
			step: meeting.state,
			media_type: media?.kind,
			user_id: meeting.user_id,
			username: people.get(meeting.user_id)?.username,
			uploaded_at: media?.created_at ?? meeting.created_at
		};
	});
	const tasks = queue(processing_documents.length);
	return {
		generated_at: new Date().toISOString(),
		summary: {
			online_users: online_users.length,
			processing_documents: processing_documents.length,
			queue_total: tasks.total,
			sse_connections: openStreams()
		},
		online_users,
		processing_documents,
		queue: tasks
	};
}

export const liveOps = new Hono<Signed>();

liveOps.get('/api/v1/admin/live-ops', signedIn, superuser, (c) => c.json(snapshot()));
