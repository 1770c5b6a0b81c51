import { Hono } from 'hono';
import type { ActionLogEntry } from '../src/routes/(insights)/insights/action-log/entry.ts';
import { signedIn, type Signed } from './accounts/sessions.ts';
import { Table } from './store.ts';

type Row = ActionLogEntry & { id: number; user_id: number };
const table = new Table<Row>('action_log');

/** Writes down for good what was done with somebody's data. */
export const logAction = (person: { id: number }, { action, ...entry }: ActionLogEntry) =>
	table.add({
		created_at: new Date().toISOString(),
		...entry,
		action: action.replaceAll('_', ' '),
		user_id: person.id
	});

/** A decision is recorded once, however often its source is read again. */
export function logDecision(
	person: { id: number },
	notes: string,
	{ entity_type, entity_id, created_at }: Omit<ActionLogEntry, 'domain' | 'action'>
) {
	const isKnown = (row: Row) =>
		row.domain === 'decision' &&
		row.user_id === person.id &&
		row.entity_type === entity_type &&
		row.entity_id === entity_id &&
		row.notes === notes;
	if (table.list(isKnown).length) return;
	logAction(person, {
		domain: 'decision',
		action: 'record_decision',
		entity_type,
		entity_id,
		notes,
		...(created_at && { created_at })
	});
}

export const actionLog = new Hono<Signed>();

actionLog.get('/api/v1/action-log', signedIn, (c) => {
	const { id: own } = c.get('person');
	const domain = c.req.query('domain');
	const found = table.list((row) => row.user_id === own && (!domain || row.domain === domain));
	// Sample entries were written down after they happened
	found.reverse().sort((a, b) => Date.parse(b.created_at!) - Date.parse(a.created_at!));
	return c.json(found.map(({ id: _id, user_id: _owner, ...entry }) => entry));
});
