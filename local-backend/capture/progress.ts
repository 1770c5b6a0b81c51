import { Hono } from 'hono';
import type { UserStats } from '../../src/lib/capture/capture.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { dayCounter } from '../days.ts';
import { taskTable } from '../tasks/tasks.ts';
import type { Person } from '../world.ts';
import { capturesOf } from './captures.ts';

/** Streaks of days with a capture; the current one still counts when today has none yet. */
export function streaks(days: number[], today: number) {
	let longest_streak = 0;
	let length = 0;
	let last = NaN;
	for (const day of [...new Set(days)].sort((a, b) => a - b)) {
		length = day === last + 1 ? length + 1 : 1;
		longest_streak = Math.max(longest_streak, length);
		last = day;
	}
	return { current_streak: last >= today - 1 ? length : 0, longest_streak };
}

function statsOf(person: Person): UserStats {
	const captures = capturesOf(person);
	const voice = captures.filter((capture) => capture.mode === 'voice').length;
	const withTask = new Set(
		taskTable
			.list((task) => task.user_id === person.id)
			.map((task) => String(task.source_trace?.atom_id))
	);
	const committed = captures.filter((capture) =>
		capture.atom_ids.some((id) => withTask.has(id))
	).length;
	const dayOf = dayCounter(person);
	return {
		...streaks(
			captures.map((capture) => dayOf(capture.created_at)),
			dayOf(Date.now())
		),
		total_captures: captures.length,
		total_voice_captures: voice,
		total_text_captures: captures.length - voice,
		commit_count: committed,
		commit_rate: captures.length ? Math.round((committed / captures.length) * 100) : 0
	};
}

export const progress = new Hono<Signed>();

progress.get('/api/v1/user/stats', signedIn, (c) => c.json(statsOf(c.get('person'))));

progress.post('/api/v1/users/me/complete-flow-tutorial', signedIn, (c) => {
	c.get('person').flow_tutorial_completed = true;
	return c.json({ flow_tutorial_completed: true });
});
