import { listIn } from '#lib/api/list.ts';
import type { DashboardTask } from '#lib/tasks/dashboard.ts';
import { Backlog } from './backlog.svelte.ts';
import { dashboardItem } from './dashboard-item.ts';
import type { HomeData } from './load-home.ts';
import { Reminders } from './reminders.svelte.ts';
import { TickedTask } from './ticked-task.svelte.ts';

/** The named counts; one that is missing is 0. */
const countsOf = <Name extends string>(
	given: Partial<Record<Name, number | null>> | null | undefined,
	...names: Name[]
) => Object.fromEntries(names.map((name) => [name, given?.[name] ?? 0])) as Record<Name, number>;

/** What the home page holds, as it was when the page opened. */
export class Home {
	readonly points;
	readonly counts;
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
		const { atoms_processed: points, current_period, trends } = statistics ?? {};
		this.points = {
			...countsOf(points, 'score', 'this_week'),
			breakdown: countsOf(points?.breakdown, 'captured', 'activated', 'completed')
		};
		this.counts = countsOf(
			current_period,
			'captured_thoughts',
			'completed_tasks',
			'captures_to_process',
			'tasks_to_be_done',
			'new_meetings',
			'action_points'
		);
		this.trends = countsOf(trends, 'captured_thoughts_week', 'completed_tasks_week');
		this.doNext = items('do_next');
		this.quick = items('quick_tasks').map((item) => new TickedTask(item));
		this.focus = items('focus_tasks').map((item) => new TickedTask(item));
		const backlog = items('backlog_tasks');
		this.backlog = new Backlog(backlog, dashboard?.backlog_counts ?? {});
		this.reminders = new Reminders(reminders);

		this.hasStatistics = [this.points.score, ...Object.values(this.counts)].some(
			(count) => count > 0
		);
		this.hasContent =
			this.hasStatistics ||
			[this.doNext, this.quick, this.focus, backlog].some((list) => list.length > 0);
		this.isIncomplete = !statistics || !dashboard;
		this.isQuiet = !!statistics && !this.counts.captured_thoughts && !this.counts.new_meetings;
	}
}
