import { Hono } from 'hono';
import * as v from 'valibot';
import type { ActionPoint } from '../../src/lib/meetings/action-point.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, refuse } from '../request.ts';
import { addTask, taskTable } from '../tasks/tasks.ts';
import { Table, type Person } from '../world.ts';
import { meetingFor, type MeetingRow } from './meetings.ts';
import { findingsOf, writeUpFor, writeUpOf } from './write-ups.ts';

type PointRow = {
	id: number;
	meeting_id: number;
	segment_id: number | null;
	timestamp_s: number | null;
	description: string;
	/** Who should do it */
	role: string | null;
	state: ActionPoint['status'];
	due_date: string | null;
	task_id: number | null;
	/** Written or changed by a person, so that it outlives a new reading */
	is_own: boolean;
};

const table = new Table<PointRow>('action_points');

export const pointsOf = ({ id }: MeetingRow) => table.list(({ meeting_id }) => meeting_id === id);

const taskOf = ({ task_id }: PointRow) => (task_id === null ? undefined : taskTable.get(task_id));

/** Reads the conversation anew. What people wrote, and what became a task, stays. */
export function findActionPoints(meeting: MeetingRow) {
	for (const point of pointsOf(meeting))
		if (!point.is_own && !taskOf(point)) table.remove(point.id);
	const kept = new Set(pointsOf(meeting).map(({ description }) => description));
	for (const { type, title, person, due_date, segment } of findingsOf(meeting))
		if (type === 'task' && !kept.has(title))
			table.add({
				meeting_id: meeting.id,
				segment_id: segment.id,
				timestamp_s: segment.start,
				description: title,
				role: person,
				state: 'pending',
				due_date,
				task_id: null,
				is_own: false
			});
	const writeUp = writeUpFor(meeting);
	const { summary } = writeUp.written_by;
	if (summary) writeUp.written_by = { ...writeUp.written_by, action_points: summary };
}

export function dropActionPoints(meeting: MeetingRow) {
	for (const { id } of pointsOf(meeting)) table.remove(id);
}

const clock = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 19);

/** A task that says where it comes from. */
export function addMeetingTask(
	person: Person,
	meeting: MeetingRow,
	task: { title: string; due_date?: string | null; at: number | null; role?: string | null }
) {
	const segment = writeUpOf(meeting)?.segments.find(({ start }) => start === task.at);
	return addTask(person, {
		title: task.title,
		due_date: task.due_date ?? null,
		team_id: meeting.team_id,
		project_id: meeting.project_id,
		ai_generated: true,
		source_trace: {
			kind: 'meeting',
			label: meeting.name,
			href: `/meeting/${meeting.id}${task.at ? `?t=${Math.floor(task.at)}` : ''}`,
			occurred_at: meeting.date,
			timestamp: task.at === null ? null : clock(task.at),
			quote: segment?.text ?? null,
			role: task.role ?? null,
			meeting_id: meeting.id
		}
	});
}

export function makeTask(person: Person, meeting: MeetingRow, point: PointRow) {
	const { description: title, due_date, timestamp_s: at, role } = point;
	point.task_id = addMeetingTask(person, meeting, { title, due_date, at, role }).id;
	return point.task_id;
}

const pointRecord = (point: PointRow) => {
	const { meeting_id: _meeting, is_own: _own, ...record } = point;
	return { ...record, task_id: taskOf(point)?.id ?? null };
};

export const actionPoints = new Hono<Signed>();
const address = '/api/v1/meetings/:id/action-items';

actionPoints.get(address, signedIn, (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	const provenance = writeUpOf(meeting)?.written_by.action_points;
	return c.json({
		items: pointsOf(meeting)
			.sort((a, b) => (a.timestamp_s ?? 0) - (b.timestamp_s ?? 0))
			.map(pointRecord),
		...(provenance && { provenance: { action_points: provenance } })
	});
});

const description = v.pipe(v.string(), v.trim(), v.nonEmpty('Say what is to be done'));
const role = v.optional(v.pipe(v.string(), v.trim()), '');
const state = v.optional(v.string(), 'pending');

actionPoints.post(`${address}/manual`, signedIn, async (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	const input = await bodyOf(
		c,
		v.object({ segment_id: v.union([v.number(), v.string()]), description, role, state })
	);
	const segment =
		writeUpOf(meeting)?.segments.find(({ id }) => id === Number(input.segment_id)) ??
		refuse(422, 'No such part of the transcript');
	const point = table.add({
		meeting_id: meeting.id,
		segment_id: segment.id,
		timestamp_s: segment.start,
		description: input.description,
		role: input.role || null,
		state: input.state,
		due_date: null,
		task_id: null,
		is_own: true
	});
	return c.json(pointRecord(point), 201);
});

/** The action point of the path, in a meeting that its reader may see. */
function named(person: Person, meetingKey: string, id: string) {
	const meeting = meetingFor(person, meetingKey);
	const point = table.get(id);
	if (point?.meeting_id !== meeting.id) return refuse(404, 'No such action point');
	return { meeting, point };
}

actionPoints.patch(`${address}/:point`, signedIn, async (c) => {
	const { point } = named(c.get('person'), c.req.param('id'), c.req.param('point'));
	const input = await bodyOf(c, v.object({ description, role, state }));
	Object.assign(point, { ...input, role: input.role || null, is_own: true });
	return c.json(pointRecord(point));
});

actionPoints.delete(`${address}/:point`, signedIn, (c) => {
	const { point } = named(c.get('person'), c.req.param('id'), c.req.param('point'));
	table.remove(point.id);
	return c.body(null, 204);
});

actionPoints.post(`${address}/:point/task`, signedIn, (c) => {
	const person = c.get('person');
	const { meeting, point } = named(person, c.req.param('id'), c.req.param('point'));
	const known = taskOf(point);
	if (known) return c.json({ status: 'exists', task_id: known.id });
	return c.json({ status: 'created', task_id: makeTask(person, meeting, point) }, 201);
});
