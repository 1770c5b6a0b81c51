import { parseTime } from '../time.ts';

/** In the order of their rank */
export const taskPriorities = [
	{ value: 'lowest', label: 'Lowest' },
	{ value: 'low', label: 'Low' },
	{ value: 'medium', label: 'Medium' },
	{ value: 'high', label: 'High' },
	{ value: 'highest', label: 'Highest' }
] as const;

export type TaskPriority = (typeof taskPriorities)[number]['value'];

/** Where a task came from. */
export type SourceTrace = {
	kind: 'meeting' | 'capture' | 'extracted' | (string & {});
	label: string;
	href?: string | null;
	occurred_at?: string | null;
	/** The moment within the source */
	timestamp?: string | null;
	quote?: string | null;
	/** The owner who was named in the meeting */
	role?: string | null;
	meeting_id?: number | null;
	/** Names the meeting when `meeting_id` is null */
	media_document_id?: number | null;
	atom_id?: number | string | null;
};

/** One thing that somebody agreed to do. An absent field reads as null or false. */
export type Task = {
	id: number;
	title: string;
	description?: string | null;
	user_notes?: string | null;
	due_date?: string | null;
	completed: boolean;
	completed_at?: string | null;
	created_at: string;
	updated_at: string;
	priority?: TaskPriority | null;
	priority_set_by_user?: boolean;
	ai_generated?: boolean;
	/** In focus */
	flagged?: boolean;
	flagged_set_by_user?: boolean;
	user_id: number;
	owner_name?: string | null;
	assigned_to_user_id?: number | null;
	assigned_to_name?: string | null;
	/** Null for a personal task */
	team_id?: number | null;
	team_name?: string | null;
	/** The team changes only with the project's */
	team_inherited_from_project?: boolean;
	project_id?: number | null;
	source_trace?: SourceTrace | null;
	/** Set while a teammate's request to delete the task waits for the owner */
	deletion_requested_by?: number | null;
	deletion_requested_by_name?: string | null;
	deletion_requested_at?: string | null;
	staleness?: 'active' | 'stale' | 'superstale' | 'dormant' | 'waiting';
	/** Reminders that nobody answered */
	unacknowledged_nudges?: number;
	last_human_activity_at?: string | null;
	next_check_in_at?: string | null;
	check_in_reason?: string | null;
};

type Provenance = Partial<
	Pick<Task, 'priority' | 'priority_set_by_user' | 'ai_generated' | 'flagged_set_by_user'>
>;

/** The assistant gives every task "medium", which says nothing until a person picks a level. */
export function isPriorityUnset(task: Provenance): boolean {
	if (!task.priority) return true;
	return !task.priority_set_by_user && task.ai_generated === true && task.priority === 'medium';
}

/** What stands on a task that was written by hand is its author's choice. */
export const isPrioritySetByUser = (task: Provenance) =>
	!isPriorityUnset(task) && (task.priority_set_by_user === true || !task.ai_generated);

export const isFlaggedByUser = (task: Provenance) =>
	task.flagged_set_by_user === true || !task.ai_generated;

/** 1 for the lowest level; a priority that is unset or unknown has none. */
export function priorityRank(task: Provenance): number | undefined {
	if (isPriorityUnset(task)) return;
	return taskPriorities.findIndex(({ value }) => value === task.priority) + 1 || undefined;
}

/** When somebody agreed to the task, in milliseconds. */
export const sourceTime = ({
	source_trace,
	created_at
}: Pick<Task, 'source_trace' | 'created_at'>) =>
	(parseTime(source_trace?.occurred_at) ?? parseTime(created_at))?.getTime() ?? 0;
