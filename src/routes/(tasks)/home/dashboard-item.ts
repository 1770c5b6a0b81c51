import { taskText, type DashboardTask } from '#lib/tasks/dashboard.ts';
import { parseTime } from '#lib/time.ts';

/** A task as the home page lists it. */
export type DashboardItem = {
	id: number;
	text: string;
	completed: boolean;
	badge: DashboardTask['badge'];
	listBadge: DashboardTask['list_badge'];
	doNextTag: DashboardTask['do_next_tag'];
	dueDate: DashboardTask['due_date'];
	createdAt: string;
	/** When a person last did something about it */
	lastActivityAt: string | null;
};

export const dashboardItem = (task: DashboardTask): DashboardItem => ({
	id: task.id,
	text: taskText(task),
	completed: !!task.completed,
	badge: task.badge,
	listBadge: task.list_badge,
	doNextTag: task.do_next_tag,
	dueDate: task.due_date,
	createdAt: task.created_at ?? new Date().toISOString(),
	lastActivityAt: task.last_human_activity_at ?? task.updated_at ?? task.created_at ?? null
});

const DAY_MS = 24 * 3600_000;

export function activityText(
	{ lastActivityAt, createdAt }: Pick<DashboardItem, 'lastActivityAt' | 'createdAt'>,
	now = Date.now()
): string {
	const last = parseTime(lastActivityAt) ?? parseTime(createdAt);
	const days = Math.max(0, Math.floor((now - (last?.getTime() ?? now)) / DAY_MS));
	return ['Active today', 'Active yesterday'][days] ?? `Last touched ${days} days ago`;
}
