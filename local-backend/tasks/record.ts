/*
 * Turns a stored task into the record that is sent out. Names, staleness and reminders are worked
 * out at each call from other tables, so nothing has to keep copies of them up to date. taskRecord
 * gathers them, and asks stalenessOf, which judges by the checklist first and by the time since
 * the last activity after that.
 */
import type { Task } from '../../src/lib/tasks/task.ts';
import { DAY_MS } from '../days.ts';
import { fullName, people } from '../world.ts';
import { checklistOf } from './checklist.ts';
import { remindersAbout } from './reminders.ts';
import { inheritedTeam, teamOfTask, type TaskRow } from './tasks.ts';

const nameOf = (id: number | null) => {
	const person = id === null ? undefined : people.get(id);
	return person ? fullName(person) : null;
};

export function stalenessOf(task: TaskRow): NonNullable<Task['staleness']> {
	if (task.completed) return 'active';
	const open = checklistOf(task).filter(
		({ status }) => status !== 'done' && status !== 'abandoned'
	);
	const waiting = open.filter(({ status }) => status === 'waiting' || status === 'blocked');
	// Only when every open item waits. One item in progress, or no open item at all, leaves it to
	// the age below.
	if (open.length && waiting.length === open.length) return 'waiting';
	const touched = Date.parse(task.last_human_activity_at ?? task.updated_at);
	const quiet = (Date.now() - touched) / DAY_MS;
	// Whatever has a date comes back by itself
	if (quiet >= 60 && !task.due_date) return 'dormant';
	// A task with a due date that was quiet for 75 days ends here, not as dormant.
	if (quiet >= 30) return 'superstale';
	return quiet >= 14 ? 'stale' : 'active';
}

export function taskRecord(task: TaskRow): Task {
	const { completed_by: _by, is_archived: _archived, archive_note: _note, ...record } = task;
	const team = teamOfTask(task);
	const checkIns = task.completed ? [] : remindersAbout(task);
	// The list is sorted, so this is the soonest. It may already be past, and then counts among
	// the nudges too.
	const [next] = checkIns;
	// The stored fields go first, so the team worked out here replaces the stored team_id.
	return {
		...record,
		owner_name: nameOf(task.user_id),
		assigned_to_name: nameOf(task.assigned_to_user_id),
		deletion_requested_by_name: nameOf(task.deletion_requested_by),
		team_id: team?.id ?? null,
		team_name: team?.name ?? null,
		team_inherited_from_project: inheritedTeam(task) !== undefined,
		staleness: stalenessOf(task),
		unacknowledged_nudges: checkIns.filter(
			({ scheduled_for }) => Date.parse(scheduled_for) < Date.now()
		).length,
		next_check_in_at: next?.scheduled_for ?? null,
		check_in_reason: next?.message ?? null
	};
}
