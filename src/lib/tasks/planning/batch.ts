import { authStore } from '../../auth/auth-state.svelte.ts';
import { local } from '../../storage.ts';
import { formatTime } from '../../time.ts';
import { byEscalation } from './escalation.ts';
import { currentUserId } from './people.ts';
import { loadOpenCards, type TaskCard } from './task-card.ts';

const BATCH_SIZE = 7;

/** What was chosen for a day, so that nothing is added while it is worked off. */
type NowFreeze = {
	/** A date in UTC */
	day: string;
	at: string;
	ids: string[];
};

export type Arrivals = {
	count: number;
	/** The time of the freeze; empty without one */
	since: string;
	summary: string;
};

const keyOf = () => `ql.now.freeze.${authStore.userId ?? 'anon'}`;
const today = () => new Date().toISOString().slice(0, 10);

function readFreeze(key: string): NowFreeze | undefined {
	const freeze = local.getJson(key) as Partial<NowFreeze> | null;
	return freeze?.day === today() && Array.isArray(freeze.ids) ? (freeze as NowFreeze) : undefined;
}

function writeFreeze(key: string, ids: string[], at = new Date().toISOString()): NowFreeze {
	const freeze = { day: today(), at, ids };
	local.set(key, JSON.stringify(freeze));
	return freeze;
}

/** The cards that may come up, the most pressing first: one's own that nobody has set aside. */
export function batchPool(cards: TaskCard[], userId = currentUserId()): TaskCard[] {
	return cards
		.filter(
			({ owner, escalation }) =>
				(userId === null || owner.id === String(userId)) && escalation.level !== 'dormant'
		)
		.sort(byEscalation);
}

/**
 * What could be done today. Somebody else may have signed in by the time it is loaded: it stays the
 * pool of who asked.
 */
export async function loadPool(): Promise<TaskCard[]> {
	const userId = currentUserId();
	return batchPool((await loadOpenCards()).tasks, userId);
}

export async function now(loading = loadPool()): Promise<TaskCard[]> {
	const key = keyOf();
	const pool = await loading;
	const freeze =
		readFreeze(key) ??
		writeFreeze(
			key,
			pool.slice(0, BATCH_SIZE).map(({ id }) => id)
		);
	return pool.filter(({ id }) => freeze.ids.includes(id));
}

function summaryOf([first, ...others]: TaskCard[]): string {
	if (!first) return '';
	if (!others.length) return first.title;
	return `${first.title} and ${others.length} ${others.length === 1 ? 'other' : 'others'}`;
}

/** What could be done today, but isn't in the batch. */
export async function newSinceFreeze(loading?: Promise<TaskCard[]>): Promise<Arrivals> {
	const freeze = readFreeze(keyOf());
	if (!freeze) return { count: 0, since: '', summary: '' };
	const arrivals = (await (loading ?? loadPool())).filter(({ id }) => !freeze.ids.includes(id));
	return {
		count: arrivals.length,
		since: formatTime(freeze.at, 'clock'),
		summary: summaryOf(arrivals)
	};
}

export async function adoptNewArrivals(): Promise<TaskCard[]> {
	const key = keyOf();
	const freeze = readFreeze(key);
	const pool = await loadPool();
	const ids = new Set([...(freeze?.ids ?? []), ...pool.map(({ id }) => id)]);
	writeFreeze(key, [...ids], freeze?.at);
	return pool;
}
