/*
 * Shows what the analysis of a meeting brought up, and takes decisions on its proposals. A
 * proposal is decided once: it leaves the pending state either rejected or together with a new
 * task. The decision is stored as a new row in place of the old one.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, refuse } from '../request.ts';
import { addMeetingTask } from './action-points.ts';
import { meetingFor } from './meetings.ts';
import { projectTable } from '../organisation/projects.ts';
import { writeUpOf, type ProposalRow } from './write-ups.ts';

export const insights = new Hono<Signed>();

insights.get('/api/v1/meetings/:id/insights', signedIn, (c) => {
	const meeting = meetingFor(c.get('person'), c.req.param('id'));
	const writeUp = writeUpOf(meeting);
	// A project that is no longer found counts as none, so the proposals then aim at a task and
	// have no target name.
	const project = projectTable.get(meeting.project_id ?? 0);
	return c.json({
		meeting_id: meeting.id,
		enrichment_status: writeUp ? 'completed' : 'unavailable',
		topics: writeUp?.topics ?? [],
		highlights: writeUp?.highlights ?? [],
		impact_proposals: (writeUp?.proposals ?? []).map(({ task_id: _task, ...proposal }) => ({
			...proposal,
			target_type: project ? 'project' : 'task',
			target_name: project?.name
		}))
	});
});

/**
 * The state decides the shape: edited_patch is required with 'edited' and plays no part in the
 * other two.
 */
const review = v.variant('state', [
	v.object({ state: v.picklist(['accepted', 'rejected']) }),
	v.object({ state: v.literal('edited'), edited_patch: v.object({ detail: v.string() }) })
]);

/** What is accepted becomes a task, in the project of the meeting if it has one. */
insights.patch('/api/v1/meetings/:id/impact-proposals/:proposal', signedIn, async (c) => {
	const person = c.get('person');
	const meeting = meetingFor(person, c.req.param('id'));
	const writeUp = writeUpOf(meeting);
	const proposal =
		writeUp?.proposals.find(({ id }) => id === Number(c.req.param('proposal'))) ??
		refuse(404, 'No such proposal');
	const decision = await bodyOf(c, review);
	// Without this, accepting the same proposal again would add a second task.
	if (proposal.state !== 'pending') refuse(409, 'This was reviewed already');

	const { state } = decision;
	const edited_patch = state === 'edited' ? decision.edited_patch : null;
	const reviewed: ProposalRow = { ...proposal, state, edited_patch };
	// Accepted and edited both make a task. An edited one takes the new detail as its title, an
	// accepted one keeps the title of the proposal.
	if (state !== 'rejected') {
		const title = edited_patch?.detail ?? proposal.title;
		reviewed.task_id = addMeetingTask(person, meeting, {
			title,
			at: proposal.timestamp_seconds
		}).id;
	}
	// Comes after the task was added, so the stored row already has its task_id. The write-up
	// exists here, because the proposal was found in it.
	writeUp!.proposals = writeUp!.proposals.map((one) => (one === proposal ? reviewed : one));
	return c.json({ id: proposal.id, state, edited_patch });
});
