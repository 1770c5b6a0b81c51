import { listIn } from '#lib/api/list.ts';
import type { DashboardStatistics, DashboardTask } from '#lib/tasks/dashboard.ts';
import { Backlog } from './backlog.svelte.ts';
import { dashboardItem } from './dashboard-item.ts';
import type { HomeData } from './load-home.ts';
import { Reminders } from './reminders.svelte.ts';
import { TickedTask } from './ticked-task.svelte.ts';

type Counts = Required<NonNullable<DashboardStatistics['current_period']>>;

const zeros: Counts = {
	captured_thoughts: 0,
	completed_tasks: 0,
	captures_to_process: 0,
	tasks_to_be_done: 0,
	new_meetings: 0,
	action_points: 0
};

/** What the home page holds, as it was when the page opened. */
export class Home {
	readonly points;
	readonly counts: Counts;
	readonly trends;
	readonly doNext;
	readonly quick: TickedTask[];
	readonly focus: TickedTask[];
	readonly backlog: Backlog;
	readonly reminders: Reminders;
	readonly hasStatistics: boolean;
	readonly hasContent: boolean;
	/** Something is missing that may well exist */
	readonly isIncomplete: boolean;
	/** Whether to suggest a first meeting */
	readonly isQuiet: boolean;

	constructor({ statistics, dashboard, reminders }: HomeData) {
		const items = (name: 'do_next' | 'quick_tasks' | 'focus_tasks' | 'backlog_tasks') =>
			listIn<DashboardTask>(dashboard?.[name]).map(dashboardItem);
		this.points = statistics?.atoms_processed ?? {};
		this.counts = { ...zeros, ...statistics?.current_period };
		this.trends = statistics?.trends ?? {};
		this.doNext = items('do_next');
		this.quick = items('quick_tasks').map((item) => new TickedTask(item));
		this.focus = items('focus_tasks').map((item) => new TickedTask(item));
		const backlog = items('backlog_tasks');
		this.backlog = new Backlog(backlog, dashboard?.backlog_counts ?? {});
		this.reminders = new Reminders(reminders);

		this.hasStatistics = [this.points.score ?? 0, ...Object.values(this.counts)].some(
			(count) => count > 0
		);
		this.hasContent =
			this.hasStatistics ||
			[this.doNext, this.quick, this.focus, backlog].some((list) => list.length > 0);
		this.isIncomplete = !statistics || !dashboard;
		this.isQuiet = !!statistics && !this.counts.captured_thoughts && !this.counts.new_meetings;
	}
}
