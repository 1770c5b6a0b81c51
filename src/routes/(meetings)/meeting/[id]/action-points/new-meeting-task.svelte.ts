import { apiClient } from '#lib/api/json.ts';
import { listIn } from '#lib/api/list.ts';
import { query } from '#lib/api/path.ts';
import { ConnectionError } from '#lib/api/refusal.ts';
import { makeOnce } from '#lib/organisation/make-once.ts';
import { createTask, type NewTask } from '#lib/tasks/requests.ts';
import type { Task } from '#lib/tasks/task.ts';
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
	#create: (task: NewTask) => Promise<Task>;

	constructor(meeting: OpenMeeting, onCreated: () => void) {
		this.meeting = meeting;
		this.#onCreated = onCreated;
		this.#create = makeOnce(
			`meeting_task_${meeting.id}`,
			createTask,
			async ({ title, user_notes, team_id }) => {
				const wanted = query({ team_id, completed: false });
				return listIn<Task>(await apiClient.get(`/api/v1/tasks/${wanted}`)).find(
					(task) => task.title === title && task.user_notes === user_notes
				);
			}
		);
		this.form = new UnsentForm(`unsent_meeting_task_${meeting.id}`, this.#blank());
	}

	open = () => this.form.edit(this.#blank());

	create = () =>
		this.form.send(async ({ title, description, priority, dueDate, teamId }) => {
			const { id, name } = this.meeting.record;
			if (!title.trim()) throw new Error('Title is required');
			try {
				await this.#create({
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
