import { readThoughts } from '../capture/thoughts.ts';
import { meetingsIn } from './project-content.ts';
import type { ProjectRow } from './projects.ts';

/** What was decided or asked for in a project's meetings, read out of their notes. */
export const signalsFor = (project: ProjectRow) =>
	meetingsIn(project).flatMap((meeting) =>
		readThoughts(meeting.description)
			.filter((thought) => thought.atom_type !== 'log')
			.map((thought, position) => ({
				id: `${meeting.id}-${position}`,
				meeting_id: meeting.id,
				meeting_name: meeting.name,
				title: thought.title,
				detail: thought.content === thought.title ? null : thought.content,
				kind: thought.atom_type,
				state: 'proposed',
				occurred_at: meeting.date
			}))
	);
