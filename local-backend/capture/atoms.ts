import { Hono, type MiddlewareHandler } from 'hono';
import type { Atom } from '../../src/lib/capture/atom.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { Table, type Person } from '../world.ts';

export type AtomRow = Omit<Atom, 'id'> & { id: number; user_id: number; project_id: number | null };

export const atomTable = new Table<AtomRow>('atoms', { project_id: null });

export function addAtom(
	person: Person,
	details: Partial<Omit<AtomRow, 'id'>> & { title: string }
): AtomRow {
	const created_at = details.created_at ?? new Date().toISOString();
	return atomTable.add({
		content: details.title,
		atom_type: 'log',
		status: 'captured',
		confidence: 0.9,
		suggested_actions: [],
		guide_outcome: null,
		guide_outcome_label: null,
		metadata: null,
		provenance: null,
		has_audio: false,
		audio_backup_id: null,
		source_recording_id: null,
		capture_language: null,
		project_id: null,
		updated_at: created_at,
		...details,
		created_at,
		user_id: person.id
	});
}

/** An atom as its owner sees it. */
export function atomRecord({ user_id: _owner, ...atom }: AtomRow): Atom {
	return { ...atom, id: String(atom.id) };
}

export const atomsOf = (person: Person) => atomTable.list((atom) => atom.user_id === person.id);

export type WithAtom = { Variables: Signed['Variables'] & { atom: AtomRow } };

/** Hands the atom of the path to the handlers; somebody else's doesn't exist for the sender. */
export const ownAtom: MiddlewareHandler<WithAtom> = async (c, next) => {
	const atom = atomTable.get(c.req.param('id') ?? '');
	if (atom?.user_id !== c.get('person').id) return c.json({ detail: 'No such atom' }, 404);
	c.set('atom', atom);
	await next();
};

export const atoms = new Hono<WithAtom>();

const wholeNumber = (text: string | undefined, otherwise: number) =>
	text === undefined ? otherwise : /^\d+$/.test(text) ? Number(text) : NaN;

atoms.get('/api/v1/atoms', signedIn, (c) => {
	const { status = 'captured,clarified,committed,completed', limit, offset } = c.req.query();
	const start = wholeNumber(offset, 0);
	const end = start + wholeNumber(limit, Infinity);
	if (Number.isNaN(end)) return c.json({ detail: 'limit and offset are whole numbers' }, 422);

	const wanted = status.split(',');
	const found = atomsOf(c.get('person'))
		.filter((atom) => wanted.includes(atom.status))
		.sort((a, b) => Date.parse(b.created_at) - Date.parse(a.created_at) || b.id - a.id);
	const items = found.slice(start, end).map(atomRecord);
	return c.json(offset === undefined ? items : { items, total: found.length });
});

atoms.get('/api/v1/atoms/:id', signedIn, ownAtom, (c) => c.json(atomRecord(c.get('atom'))));

atoms.delete('/api/v1/atoms/:id', signedIn, ownAtom, (c) => {
	const { id } = c.get('atom');
	atomTable.remove(id);
	return c.json({ id: String(id) });
});
