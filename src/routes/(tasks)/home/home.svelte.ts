import { aside } from '#lib/api/aside.ts';
import { listIn } from '#lib/api/list.ts';
import { Latest } from '#lib/latest.svelte.ts';
import type { DashboardStatistics, DashboardTask, TaskDashboard } from '#lib/tasks/dashboard.ts';
import { Backlog } from './backlog.svelte.ts';
import { dashboardItem } from './dashboard-item.ts';
import { fetchDashboard, fetchReminders, fetchStatistics, type HomeRequests } from './load-home.ts';
import { Reminders } from './reminders.svelte.ts';
import { TickedTask } from './ticked-task.svelte.ts';

/** The named counts; one that is missing is 0. */
const countsOf = <Name extends string>(
	given: Partial<Record<Name, number | null>> | null | undefined,
	...names: Name[]
) => Object.fromEntries(names.map((name) => [name, given?.[name] ?? 0])) as Record<Name, number>;

export type Numbers = ReturnType<typeof numbersOf>;

export function numbersOf(statistics: DashboardStatistics | null) {
	const { atoms_processed, current_period, trends } = statistics ?? {};
	const points = {
		...countsOf(atoms_processed, 'score', 'this_week'),
		breakdown: countsOf(atoms_processed?.breakdown, 'captured', 'activated', 'completed')
	};
	const counts = countsOf(
		current_period,
		'captured_thoughts',
		'completed_tasks',
		'captures_to_process',
		'tasks_to_be_done',
		'new_meetings',
		'action_points'
	);
	return {
		points,
		counts,
		trends: countsOf(trends, 'captured_thoughts_week', 'completed_tasks_week'),
		isEmpty: [points.score, ...Object.values(counts)].every((count) => count <= 0)
	};
}

export type TaskLists = ReturnType<typeof listsOf>;

function listsOf(dashboard: TaskDashboard | null) {
	const items = (name: 'do_next' | 'quick_tasks' | 'focus_tasks' | 'backlog_tasks') =>
		listIn<DashboardTask>(dashboard?.[name]).map(dashboardItem);
	const [doNext, backlog] = [items('do_next'), items('backlog_tasks')];
	const quick = items('quick_tasks').map((item) => new TickedTask(item));
	const focus = items('focus_tasks').map((item) => new TickedTask(item));
	return {
		doNext,
		quick,
		focus,
		backlog: new Backlog(backlog, dashboard?.backlog_counts ?? {}),
		isEmpty: [doNext, quick, focus, backlog].every((list) => !list.length)
	};
}

/** What the home page holds, as it was when the page opened. */
export class Home {
	readonly numbers = new Latest(async (asked: HomeRequests['statistics'] = fetchStatistics()) =>
		numbersOf(await asked)
	);
	readonly tasks = new Latest(async (asked: HomeRequests['dashboard'] = fetchDashboard()) =>
		listsOf(await asked)
	);
	readonly reminders = new Latest(
		async (asked: HomeRequests['reminders'] = fetchReminders()) => new Reminders(await asked)
	);
	/** The parts show together, so that none pushes the others about; a slow one comes later. */
	isOpen = $state(false);
	/** Decided once: a thought may be half said by the time the numbers come */
	offersCapture = false;

	async open({ statistics, dashboard, reminders }: HomeRequests) {
		const parts = [
			this.numbers.load(statistics),
			this.tasks.load(dashboard),
			this.reminders.load(reminders)
		];
		await aside(Promise.all(parts), undefined);
		this.offersCapture = this.numbers.data?.isEmpty ?? true;
		this.isOpen = true;
	}

	/** Reads what couldn't be read. */
	catchUp = () => {
		for (const part of [this.numbers, this.tasks, this.reminders]) if (part.error) void part.load();
	};

	/** Only an answer can be empty. */
	get isEmpty() {
		return !!this.numbers.data?.isEmpty && !!this.tasks.data?.isEmpty;
	}

	/** Whether to suggest a first meeting */
	get isQuiet() {
		const counts = this.numbers.data?.counts;
		return !!counts && !counts.captured_thoughts && !counts.new_meetings;
	}
}
