/*
 * Keeps the action points of a meeting's write-up and turns them into tasks. Points come from the
 * findings of a conversation or from people, and both kinds go through one function that numbers
 * them. A stored point is not altered in place: each change puts a new array into the write-up, so
 * a row read before a change is out of date after it. A point knows its task by task_id alone, and
 * that link counts only while the task table still finds the task. The routes first look up the
 * meeting for the signed-in person, then work on its write-up.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, refuse } from '../request.ts';
import { addTask, taskTable } from '../tasks/tasks.ts';
import type { Person } from '../world.ts';
import { clockTime } from './findings.ts';
import { meetingFor, type MeetingRow } from './meetings.ts';
import { sign, writeUpFor, writeUpOf, type PointRow, type WriteUp } from './write-ups.ts';
import { findingsOf } from './writing.ts';

/**
 * Gives undefined both for a point that never became a task and for one whose task is gone, so
 * callers treat the two alike.
 */
const taskOf = ({ task_id }: PointRow) => (task_id === null ? undefined : taskTable.get(task_id));

function add(writeUp: WriteUp, details: Omit<PointRow, 'id' | 'task_id'>): PointRow {
	// Numbers go on from last_point_id, not from the highest id in the list. When point 3 of 3 is
	// deleted the next one is 4, so an old address never leads to a new point.
	const point = { ...details, id: writeUp.last_point_id + 1, task_id: null };
	writeUp.last_point_id = point.id;
	writeUp.points = [...writeUp.points, point];
	return point;
}

/**
 * The caller's row stays as it was; only the returned one has the changes.
 */
function change(writeUp: WriteUp, point: PointRow, changes: Partial<PointRow>): PointRow {
	const changed = { ...point, ...changes };
	writeUp.points = writeUp.points.map((one) => (one.id === point.id ? changed : one));
	return changed;
}

/** Reads the conversation anew. What people wrote, and what became a task, stays. */
export function findActionPoints(meeting: MeetingRow, findings = findingsOf(meeting)) {
	const writeUp = writeUpFor(meeting);
	// This has to come before the titles are collected, or a point that is dropped here would
	// still keep its finding from being added again.
	writeUp.points = writeUp.points.filter((point) => point.is_own || taskOf(point));
	const known = new Set(writeUp.points.map(({ description }) => description));
	for (const { type, title, person, due_date, segment } of findings)
		if (type === 'task' && !known.has(title))
			add(writeUp, {
				segment_id: segment.id,
				timestamp_s: segment.start,
				description: title,
				role: person,
				state: 'pending',
				due_date,
				is_own: false
			});
	sign(writeUp, 'action_points');
}

/** A task that says where it comes from. */
export function addMeetingTask(
	person: Person,
	meeting: MeetingRow,
	task: { title: string; due_date?: string | null; at: number | null; role?: string | null }
) {
	// A point with a time has the start of its segment unchanged, so comparing for equality finds
	// that segment again. Without a match the quote is null.
	const segment = writeUpOf(meeting)?.segments.find(({ start }) => start === task.at);
	// With at = 65.4 the link ends in ?t=65 and the timestamp is 00:01:05. With at = 0 the link
	// has no t, but the timestamp is still 00:00:00.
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
			timestamp: task.at === null ? null : clockTime(task.at),
			quote: segment?.text ?? null,
			role: task.role ?? null,
			meeting_id: meeting.id
		}
	});
}

export function makeTask(person: Person, meeting: MeetingRow, point: PointRow): number {
	const { description: title, due_date, timestamp_s: at, role } = point;
	const { id } = addMeetingTask(person, meeting, { title, due_date, at, role });
	// Without this link the next request for a task would make a second one, and reading the
	// conversation anew would drop a point that nobody wrote or edited.
	change(writeUpFor(meeting), point, { task_id: id });
	return id;
}

/**
 * Leaves out is_own, and gives a task_id only if that task can still be found.
 */
const pointRecord = (point: PointRow) => {
	const { is_own: _own, ...record } = point;
	return { ...record, task_id: taskOf(point)?.id ?? null };
};

export const actionPoints = new Hono<Signed>();
const address = '/api/v1/meetings/:id/action-items';

actionPoints.get(address, signedIn, (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	const { points = [], written_by } = writeUpOf(meeting) ?? {};
	const provenance = written_by?.action_points;
	// Sorts a copy, so the stored order stays. Points without a time count as second 0.
	return c.json({
		items: points.toSorted((a, b) => (a.timestamp_s ?? 0) - (b.timestamp_s ?? 0)).map(pointRecord),
		...(provenance && { provenance: { action_points: provenance } })
	});
});

/**
 * Trimming comes first, so a description of nothing but spaces is refused too.
 */
const description = v.pipe(v.string(), v.trim(), v.nonEmpty('Say what is to be done'));
/**
 * A role that is left out arrives as an empty string, which the handlers store as null.
 */
const role = v.optional(v.pipe(v.string(), v.trim()), '');
const state = v.optional(v.string(), 'pending');

actionPoints.post(`${address}/manual`, signedIn, async (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	const input = await bodyOf(
		c,
		v.object({ segment_id: v.union([v.number(), v.string()]), description, role, state })
	);
	const writeUp = writeUpFor(meeting);
	const segment =
		writeUp.segments.find(({ id }) => id === Number(input.segment_id)) ??
		refuse(422, 'No such part of the transcript');
	const point = add(writeUp, {
		segment_id: segment.id,
		timestamp_s: segment.start,
		description: input.description,
		role: input.role || null,
		state: input.state,
		due_date: null,
		is_own: true
	});
	return c.json(pointRecord(point), 201);
});

/** The action point of the path, in a meeting that its reader may see. */
function named(person: Person, meetingKey: string, id: string) {
	const meeting = meetingFor(person, meetingKey);
	const writeUp = writeUpFor(meeting);
	// An id that is not a number becomes NaN, which equals nothing, and so ends in the 404 as
	// well.
	const point =
		writeUp.points.find((one) => one.id === Number(id)) ?? refuse(404, 'No such action point');
	return { meeting, writeUp, point };
}

actionPoints.patch(`${address}/:point`, signedIn, async (c) => {
	const { writeUp, point } = named(c.get('person'), c.req.param('id'), c.req.param('point'));
	const input = await bodyOf(c, v.object({ description, role, state }));
	// An edited point counts as a person's own, which keeps it when the conversation is read anew.
	// A role left out becomes null and a state left out becomes 'pending', whatever they were
	// before.
	const changes = { ...input, role: input.role || null, is_own: true };
	return c.json(pointRecord(change(writeUp, point, changes)));
});

actionPoints.delete(`${address}/:point`, signedIn, (c) => {
	const { writeUp, point } = named(c.get('person'), c.req.param('id'), c.req.param('point'));
	writeUp.points = writeUp.points.filter((one) => one !== point);
	return c.body(null, 204);
});

actionPoints.post(`${address}/:point/task`, signedIn, (c) => {
	const person = c.get('person');
	const { meeting, point } = named(person, c.req.param('id'), c.req.param('point'));
	const known = taskOf(point);
	// Asking twice gives the same task. If the task is gone, a new one is made and the point then
	// refers to that.
	if (known) return c.json({ status: 'exists', task_id: known.id });
	return c.json({ status: 'created', task_id: makeTask(person, meeting, point) }, 201);
});
