import { ConnectionError } from '#lib/api/refusal.ts';
import { createTask } from '#lib/tasks/requests.ts';
import { UnsentForm } from '#lib/unsent-form.svelte.ts';
import type { OpenMeeting } from '../open-meeting.svelte.ts';

/** A task that follows from a meeting, while it is written. */
export class NewMeetingTask {
	readonly form: UnsentForm<{
		title: string;
		description: string;
		priority: 'low' | 'medium' | 'high';
		dueDate: string;
		/** Null for a private one */
		teamId: number | null;
	}>;
	readonly meeting: OpenMeeting;
	#onCreated: () => void;

	constructor(meeting: OpenMeeting, onCreated: () => void) {
		this.meeting = meeting;
		this.#onCreated = onCreated;
		this.form = new UnsentForm(`unsent_meeting_task_${meeting.id}`, this.#blank());
	}

	open = () => this.form.edit(this.#blank());

	create = () =>
		this.form.send(async ({ title, description, priority, dueDate, teamId }) => {
			const { id, name } = this.meeting.record;
			if (!title.trim()) throw new Error('Title is required');
			try {
				await createTask({
					title: title.trim(),
					description: description.trim() || 'No description provided',
					priority,
					flagged: false,
					completed: false,
					due_date: dueDate || null,
					team_id: teamId,
					user_notes: `Created from meeting: ${name || id}`
				});
			} catch (error) {
				console.error('Error creating task:', error);
				// Without an answer it may be there all the same, which that error says
				if (error instanceof ConnectionError) throw error;
				throw new Error('Failed to create task. Please try again.', { cause: error });
			}
			this.#onCreated();
			return true;
		});

	#blank() {
		const teamId = this.meeting.record.team_id ?? null;
		return { title: '', description: '', priority: 'medium' as const, dueDate: '', teamId };
	}
}
