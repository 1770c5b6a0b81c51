/*
 * Works out the numbers of the dashboard for one person at each request, storing nothing.
 * Captures, completed tasks and meetings are reduced to lists of times, which inWeek counts by
 * week. Atoms are sorted into stages by stageOf, which feeds both the breakdown and the score.
 */
import { Hono } from 'hono';
import type { DashboardStatistics } from '../../src/lib/tasks/dashboard.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { atomsOf, type AtomRow } from '../capture/atoms.ts';
import { capturesOf } from '../capture/captures.ts';
import { dayCounter } from '../days.ts';
import { isUnread, meetingTable, visibleTo } from '../meetings/meetings.ts';
import type { Person } from '../world.ts';
import { taskTable, workOf } from './tasks.ts';

type Stage = 'captured' | 'activated' | 'completed';

const points: Record<Stage, number> = { captured: 1, activated: 3, completed: 5 };

/**
 * Any other status gives undefined, and such an atom counts in no stage.
 */
function stageOf({ status }: AtomRow): Stage | undefined {
	if (status === 'captured' || status === 'clarified') return 'captured';
	if (status === 'committed') return 'activated';
	if (status === 'completed') return 'completed';
}

/**
 * Two captured atoms, one activated and one completed make 2 + 3 + 5 = 10. An atom without a stage
 * adds 0.
 */
const scoreOf = (atoms: AtomRow[]) =>
	atoms.reduce((sum, atom) => sum + (points[stageOf(atom)!] ?? 0), 0);

function statisticsOf(person: Person): DashboardStatistics {
	const dayOf = dayCounter(person);
	// Weeks are counted back from today, not from a Monday: six days ago is still week 0, seven
	// days ago is week 1. A time after today gives -1 and falls into neither.
	const today = dayOf(Date.now());
	/** 0 for the last seven days, 1 for the seven before */
	const weekOf = (time: string) => Math.floor((today - dayOf(time)) / 7);
	const inWeek = (times: string[], week: number) =>
		times.filter((time) => weekOf(time) === week).length;

	const atoms = atomsOf(person);
	// Runs over all atoms whatever their age; only the this_week score is limited in time.
	const count = (stage: Stage) => atoms.filter((atom) => stageOf(atom) === stage).length;
	const captured = capturesOf(person).map((capture) => capture.created_at);
	// Goes by who completed a task, not by who owns it. It relies on completed_at being set
	// wherever completed_by is.
	const completed = taskTable
		.list((task) => task.completed_by === person.id)
		.map((task) => task.completed_at!);
	const open = workOf(person).filter((task) => !task.completed);
	const isVisible = visibleTo(person);
	const meetings = meetingTable.list((meeting) => isUnread(meeting, person) && isVisible(meeting));
	// Used for the period as well as for the trends, which subtract the week before: 5 after 8
	// gives -3.
	const [thoughts, tasks] = [inWeek(captured, 0), inWeek(completed, 0)];
	return {
		atoms_processed: {
			score: scoreOf(atoms),
			this_week: scoreOf(atoms.filter((atom) => weekOf(atom.updated_at ?? atom.created_at) === 0)),
			breakdown: {
				captured: count('captured'),
				activated: count('activated'),
				completed: count('completed')
			}
		},
		current_period: {
			captured_thoughts: thoughts,
			completed_tasks: tasks,
			captures_to_process: count('captured'),
			tasks_to_be_done: open.length,
			new_meetings: inWeek(
				meetings.map((meeting) => meeting.date),
				0
			),
			action_points: open.filter((task) => task.source_trace?.kind === 'meeting').length
		},
		trends: {
			captured_thoughts_week: thoughts - inWeek(captured, 1),
			completed_tasks_week: tasks - inWeek(completed, 1)
		}
	};
}

export const statistics = new Hono<Signed>();

statistics.get('/api/v1/user/statistics', signedIn, (c) => c.json(statisticsOf(c.get('person'))));
