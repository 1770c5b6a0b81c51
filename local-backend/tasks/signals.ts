/*
 * Keeps suggestions for a person and takes the answers to them. addSignals stores them in batches,
 * and the batch route hands out those that still wait, grouped again. Both validate routes end in
 * rate, which notes the verdict, completes the task if an accepted signal names one, and logs the
 * acceptance. Answered signals stay in the table but no longer wait.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type { Signal, SignalBatch, SignalVerdict } from '../../src/lib/tasks/signal.ts';
import { logAction } from '../action-log.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, ownRow, refuse } from '../request.ts';
import { Table, type Person } from '../world.ts';
import { setCompleted, taskTable } from './tasks.ts';

type SignalRow = Omit<Signal, 'id' | 'applies_change'> & {
	id: number;
	user_id: number;
	/** Those that were noticed together */
	batch: number;
	/** The task that accepting it completes */
	completes: number | null;
	/**
	 * Null until somebody answers, which is what waitingFor goes by.
	 */
	verdict: SignalVerdict | null;
	notes: string | null;
};

const table = new Table<SignalRow>('change_signals');

const waitingFor = (person: Person) =>
	table.list((signal) => signal.user_id === person.id && signal.verdict === null);

export function addSignals(
	person: Person,
	signals: (Pick<SignalRow, 'label' | 'suggestion_type'> & Partial<SignalRow>)[]
) {
	// One more than the batch of the last row, or 1 in an empty table. The count runs on across
	// all people, and no row is removed here, so a number is not used twice.
	const batch = (table.list().at(-1)?.batch ?? 0) + 1;
	for (const signal of signals)
		table.add({
			created_at: new Date().toISOString(),
			completes: null,
			verdict: null,
			notes: null,
			...signal,
			user_id: person.id,
			batch
		});
}

function signalRecord(row: SignalRow): Signal {
	const { user_id: _owner, batch: _batch, verdict: _verdict, notes: _notes, ...signal } = row;
	// The id of the task stays here; the receiver only learns whether accepting changes something.
	const { completes, ...record } = signal;
	return { ...record, applies_change: completes !== null };
}

export const signals = new Hono<Signed>();

signals.get('/api/v1/signals/batch', signedIn, (c) => {
	const domain = c.req.query('domain');
	// Filtered before grouping, so with a domain given, the count of a batch covers only its
	// signals of that domain.
	const found = waitingFor(c.get('person')).filter((one) => !domain || one.domain === domain);
	const batches = Map.groupBy(found, ({ batch }) => batch);
	return c.json(
		Array.from(batches, ([batch_id, rows]): SignalBatch => {
			// Signals of several domains can share a batch, which then has none of its own.
			const isMixed = rows.some((row) => row.domain !== rows[0]!.domain);
			return {
				batch_id,
				domain: isMixed ? null : rows[0]!.domain,
				signals: rows.map(signalRecord),
				count: rows.length
			};
		})
	);
});

function rate(person: Person, signal: SignalRow, { action, notes }: v.InferOutput<typeof rating>) {
	// Has to be read before the verdict is overwritten. Accepting an already accepted signal again
	// is then not logged twice.
	const isNews = signal.verdict !== action;
	signal.verdict = action;
	signal.notes = notes ?? null;
	// If the task was deleted meanwhile, the verdict is still noted and nothing is completed.
	const task = taskTable.get(signal.completes ?? 0);
	if (action === 'accepted' && task) setCompleted(task, person, true);
	if (action === 'accepted' && isNews)
		logAction(person, {
			domain: 'guide',
			action: 'accept_signal',
			entity_type: 'signal',
			entity_id: signal.id,
			notes: signal.label,
			proposal: signal.proposal
		});
}

const rating = v.object({
	action: v.picklist(['accepted', 'rejected', 'edited']),
	notes: v.optional(v.string()),
	edited_proposal: v.optional(v.unknown())
});

signals.post('/api/v1/signals/batch/:batch/validate', signedIn, async (c) => {
	const person = c.get('person');
	const verdict = await bodyOf(c, rating);
	// Only signals without a verdict count, so answering the same batch again gives a 404. The
	// route for a single signal also takes answered ones, which lets a verdict be changed.
	const batch = waitingFor(person).filter((one) => one.batch === Number(c.req.param('batch')));
	if (!batch.length) refuse(404, 'No such batch');
	for (const signal of batch) rate(person, signal, verdict);
	return c.json({ count: batch.length });
});

signals.post('/api/v1/signals/:id/validate', signedIn, async (c) => {
	const person = c.get('person');
	const signal = ownRow(table, c.req.param('id'), person, 'signal');
	rate(person, signal, await bodyOf(c, rating));
	return c.json({ id: signal.id, action: signal.verdict });
});
