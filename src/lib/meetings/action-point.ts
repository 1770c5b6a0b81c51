/** Something that somebody promised in a meeting. */
export type ActionPoint = {
	/** Older meetings have some without one, which can't be changed */
	id?: number | string;
	title: string;
	description: string;
	assignee: string;
	status: 'pending' | 'in-progress' | 'completed' | (string & {});
	due_date?: string | null;
	/** When it was said */
	timestamp_s?: number | null;
	segment_id?: number | string | null;
	/** The task made from it */
	task_id: number | null;
};
