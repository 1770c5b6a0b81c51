import { parseTime } from '../../time.ts';
import type { Task } from '../task.ts';

const DAY_MS = 24 * 3600_000;

export type Escalation = {
	level: 'none' | 'escalating' | 'late' | 'dormant';
	/** A few words beside the card */
	label?: string;
	/** The highest comes first */
	rank: number;
	/** Days since a person did anything */
	staleness_days?: number;
	unacknowledged_nudges: number;
	next_check_in_at?: string | null;
};

/** Why a card deserves attention, and which records say so. */
export type CardReason = {
	text: string;
	sources: { kind: 'task'; label: 'check-in' | 'due date' | 'nudge log' }[];
};

/** Whole days of 24 hours. */
export function daysSince(time: string | null | undefined): number | undefined {
	const date = parseTime(time);
	return date ? Math.floor((Date.now() - date.getTime()) / DAY_MS) : undefined;
}

/** Days after the time that was set; 0 before it, on its day, and without one. */
const daysLate = (time: string | null | undefined) => Math.max(0, daysSince(time) ?? 0);

const days = (count: number) => `${count} ${count === 1 ? 'day' : 'days'}`;

/** 1st, 2nd, 3rd, 4th, 11th */
export function ordinal(count: number): string {
	const isTeen = [11, 12, 13].includes(count % 100);
	return `${count}${(!isTeen && ['th', 'st', 'nd', 'rd'][count % 10]) || 'th'}`;
}

const weights = new Map<string, number>([
	['high', 3],
	['urgent', 3],
	['low', 0]
]);

export const priorityWeight = (priority: string | null | undefined) =>
	weights.get(priority ?? '') ?? 1;

const stalenessRanks = new Map([
	['stale', 10],
	['superstale', 25],
	['dormant', -1000]
]);

export function escalationOf(task: Task): Escalation {
	const { staleness = 'active', unacknowledged_nudges: nudges = 0 } = task;
	const quiet = daysSince(task.last_human_activity_at ?? task.updated_at);
	const overdue = daysLate(task.due_date);
	const missed = daysLate(task.next_check_in_at);

	const status = (): Pick<Escalation, 'level' | 'label'> => {
		if (staleness === 'dormant')
			return {
				level: 'dormant',
				label: quiet === undefined ? 'dormant' : `dormant, ${quiet} days quiet`
			};
		if (nudges > 0) return { level: 'escalating', label: `${ordinal(nudges)} nudge, unanswered` };
		if (overdue) return { level: 'late', label: `${days(overdue)} past due` };
		if (missed) return { level: 'late', label: `check-in missed ${days(missed)} ago` };
		if (quiet !== undefined && staleness === 'superstale')
			return { level: 'late', label: `${quiet} days without a touch` };
		if (quiet !== undefined && staleness === 'stale')
			return { level: 'none', label: `${quiet} days quiet` };
		return { level: 'none' };
	};

	return {
		...status(),
		rank:
			40 * nudges +
			3 * overdue +
			2 * missed +
			(stalenessRanks.get(staleness) ?? 0) +
			(task.flagged ? 15 : 0) +
			4 * priorityWeight(task.priority),
		staleness_days: quiet,
		unacknowledged_nudges: nudges,
		next_check_in_at: task.next_check_in_at
	};
}

export function reasonOf(task: Task): CardReason | undefined {
	const overdue = daysLate(task.due_date);
	const nudges = task.unacknowledged_nudges ?? 0;
	const sentences = [
		{ label: 'check-in', text: task.check_in_reason },
		{ label: 'due date', text: overdue && `Due ${days(overdue)} ago.` },
		{ label: 'nudge log', text: nudges > 0 && `${ordinal(nudges)} nudge went unanswered.` }
	] as const;
	const said = sentences.filter(({ text }) => text);
	if (!said.length) return;
	return {
		text: said.map(({ text }) => text).join(' '),
		sources: said.map(({ label }) => ({ kind: 'task', label }))
	};
}

type Ranked = { id: string; escalation: Escalation };

/** Puts first what has to be decided first. */
export function byEscalation(a: Ranked, b: Ranked): number {
	const quiet = ({ escalation }: Ranked) => escalation.staleness_days ?? -1;
	const byNumber = Number(a.id) - Number(b.id);
	return (
		b.escalation.rank - a.escalation.rank ||
		quiet(b) - quiet(a) ||
		(Number.isFinite(byNumber) && byNumber) ||
		a.id.localeCompare(b.id)
	);
}
