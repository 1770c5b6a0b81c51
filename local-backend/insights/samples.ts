/*
 * Gives a new person who has captured before a past: old thoughts, a cleanup run dated five days
 * ago and a log of decisions. The order counts, since the cleanup only sees thoughts that are
 * already there.
 */
import { logDecision } from '../action-log.ts';
import { addAtom, atomsOf } from '../capture/atoms.ts';
import { DAY_MS } from '../days.ts';
import { onNewPerson } from '../world.ts';
import { tidy } from './tidying.ts';

const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString();

/** What an earlier run found: thoughts that were captured twice, and some that name people. */
const untidy = [
	{ title: 'A short Friday note instead of the long status report', days: 7.9 },
	{ title: 'who owns the glossary now that Erik has left', days: 22 },
	{ title: 'Ask Priya Nair which receipts are missing', days: 14, status: 'archived' },
	{ title: 'Show Maja the pictures of the second shop', days: 10, status: 'archived' }
] as const;

onNewPerson((person) => {
	if (!person.has_captured_before) return;
	for (const { days, ...details } of untidy)
		addAtom(person, { ...details, created_at: daysAgo(days) });
	// Thoughts newer than five days are left out of this run. The youngest one above is 7.9 days
	// old, so all four take part.
	tidy(person, daysAgo(5));
	for (const { id, atom_type, title, created_at } of atomsOf(person))
		if (atom_type === 'decision')
			logDecision(person, title, { entity_type: 'atom', entity_id: id, created_at });
});
