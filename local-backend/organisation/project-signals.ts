/*
 * Flattens the write-ups of a project's meetings into one list of decisions and proposals,
 * following the meetings from the latest back.
 */
import { writeUpOf } from '../meetings/write-ups.ts';
import { meetingsIn } from './project-content.ts';
import type { ProjectRow } from './projects.ts';

/** What was decided in a project's meetings, and what they suggest to do. */
export const signalsFor = (project: ProjectRow) =>
	meetingsIn(project).flatMap((meeting) => {
		// A meeting without a write-up adds nothing.
		const { highlights = [], proposals = [] } = writeUpOf(meeting) ?? {};
		const signals = [
			...highlights
				.filter(({ topic }) => topic === 'Decision')
				.map((decision) => ({ ...decision, kind: 'decision', detail: null, state: null })),
			...proposals.map((proposal) => ({ ...proposal, kind: 'proposal' }))
		];
		// Meeting and kind go into the id to keep entries apart: 12-decision-3 and 12-proposal-3.
		return signals.map(({ kind, id, title, detail, state, timestamp_seconds }) => ({
			id: `${meeting.id}-${kind}-${id}`,
			meeting_id: meeting.id,
			meeting_name: meeting.name,
			title,
			detail,
			kind,
			state,
			occurred_at: meeting.date,
			timestamp_seconds
		}));
	});
