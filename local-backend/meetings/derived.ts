/*
 * Gathers the tasks, contracts and decisions that came out of one meeting. Seeing the meeting is
 * not enough to see what followed from it, so tasks and contracts are each checked for the person
 * who asks. Decisions are part of the write-up and need no check of their own.
 */
import { Hono } from 'hono';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { contractsOfMeeting, seesContract } from '../documents/contracts.ts';
import { hasReply } from '../tasks/flow.ts';
import { seesTask, taskTable } from '../tasks/tasks.ts';
import { meetingFor } from './meetings.ts';
import { writeUpOf } from './write-ups.ts';

export const derived = new Hono<Signed>();

/** What a meeting led to, as far as somebody may see it. */
derived.get('/api/v1/meetings/:id/derived', signedIn, (c) => {
	const person = c.get('person');
	const meeting = meetingFor(person, c.req.param('id'));
	const tasks = taskTable
		.list((task) => task.source_trace?.meeting_id === meeting.id && seesTask(person, task))
		.map((task) => ({ id: task.id, title: task.title, agent_started: hasReply(task) }));
	// The check needs the whole contract, so it comes before the rows are cut down to what the
	// answer shows.
	const drafted = contractsOfMeeting(meeting)
		.filter((contract) => seesContract(person, contract))
		.map(({ id, title, status }) => ({ id, title, status, href: `/contracts/${id}/editor` }));
	const isSigned = ({ status }: { status: string }) => ['active', 'completed'].includes(status);
	const decisions = (writeUpOf(meeting)?.highlights ?? [])
		.filter(({ topic }) => topic === 'Decision')
		.map(({ id, title, timestamp_seconds: at }) => ({
			id,
			title,
			href: `/meeting/${meeting.id}${at ? `?t=${Math.floor(at)}` : ''}`
		}));
	const agreements = drafted.filter(isSigned);
	const contracts = drafted.filter((contract) => !isSigned(contract));
	// The drafted list is split in two by status, so its length already counts both agreements and
	// contracts.
	return c.json({
		total_count: tasks.length + drafted.length + decisions.length,
		tasks,
		agreements,
		contracts,
		documents: [],
		decisions
	});
});
