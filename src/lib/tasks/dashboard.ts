import type { Task } from './task.ts';

export type BacklogCategory = 'flagged' | 'future' | 'stale';

export type DashboardTask = Task & {
	/** Why the task is to be done next */
	do_next_tag?: string | null;
	/** Shown in the lists of quick and of longer tasks */
	list_badge?: string | null;
	badge?: BacklogCategory | null;
};

/** What a task is called, whatever of it is missing. */
export const taskText = ({ title, description }: Pick<DashboardTask, 'title' | 'description'>) =>
	title || description || 'Untitled task';

/** The user's tasks, sorted out by the backend. A missing list is an empty one. */
export type TaskDashboard = {
	do_next?: DashboardTask[];
	quick_tasks?: DashboardTask[];
	/** For a longer session */
	focus_tasks?: DashboardTask[];
	backlog_tasks?: DashboardTask[];
	backlog_counts?: Partial<Record<BacklogCategory, number>>;
	/** Only when asked for; completed ones may be among them */
	all_tasks?: DashboardTask[];
};

/** A missing object or count reads as 0. */
export type DashboardStatistics = {
	atoms_processed?: {
		score?: number;
		/** Points, which may be below 0 */
		this_week?: number;
		breakdown?: { captured?: number; activated?: number; completed?: number };
	};
	current_period?: {
		captured_thoughts?: number;
		completed_tasks?: number;
		captures_to_process?: number;
		tasks_to_be_done?: number;
		new_meetings?: number;
		action_points?: number;
	};
	/** Against the week before */
	trends?: { captured_thoughts_week?: number; completed_tasks_week?: number };
};

export type Reminder = {
	id: number;
	message: string;
	scheduled_for: string;
	related_entity_type?: 'task' | 'meeting' | 'document' | (string & {}) | null;
	related_entity_id?: number | string | null;
};
