import { Hono } from 'hono';
import * as v from 'valibot';
import type {
	AllowDirectionsAnswer,
	AtomDirection,
	DirectionsAnswer
} from '../../src/lib/capture/atoms/atom.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, refuse } from '../request.ts';
import { Table } from '../world.ts';
import { ownAtom, type AtomRow } from './atoms.ts';
import { branchesOf, branchRecord, startBranch } from './branches.ts';

type Offer = Required<Pick<AtomDirection, 'type' | 'label' | 'rationale' | 'score'>>;

const research: Offer = {
	type: 'research',
	label: 'Gather the facts',
	rationale: 'A few facts would make the next step obvious.',
	score: 0.86
};
const expand: Offer = {
	type: 'expand',
	label: 'Think it through',
	rationale: 'The thought is short. Spelling it out shows what it needs.',
	score: 0.74
};
const task: Offer = {
	type: 'task',
	label: 'Turn it into a task',
	rationale: 'There is something concrete to do here.',
	score: 0.9
};
const draft: Offer = {
	type: 'draft',
	label: 'Write a first draft',
	rationale: 'It is easier to improve a text than to begin one.',
	score: 0.68
};
const analyze: Offer = {
	type: 'analyze',
	label: 'Weigh the options',
	rationale: 'Seeing the options side by side makes the choice easier.',
	score: 0.82
};
const talk: Offer = {
	type: 'talk_to_guide',
	label: 'Talk it over',
	rationale: 'Two or three questions may bring out what matters.',
	score: 0.57
};

const offers: Record<string, Offer[]> = {
	task: [task, draft, research],
	question: [research, analyze, talk],
	decision: [analyze, research, talk],
	idea: [expand, draft, task],
	research: [research, expand, task]
};

/** What an atom was last offered, which alone can be allowed */
type Offered = {
	id: number;
	atom_id: number;
	directions: AtomDirection[];
	round: number;
	offered_at: string | null;
};
const offeredTable = new Table<Offered>('offered_directions', { offered_at: null });

export const offeredTo = (atom: AtomRow): Offered | undefined =>
	offeredTable.list((offered) => offered.atom_id === atom.id)[0];

const offeredFor = (atom: AtomRow) =>
	offeredTo(atom) ??
	offeredTable.add({ atom_id: atom.id, directions: [], round: 0, offered_at: null });

export const directions = new Hono<Signed>();

const directionsBody = v.object({ additional_context: v.optional(v.string()) });

directions.post('/api/v1/atoms/:id/directions', signedIn, async (c) => {
	const atom = ownAtom(c);
	const context = (await bodyOf(c, directionsBody)).additional_context?.trim();
	const offered = offeredFor(atom);
	if (context) offered.round++;
	const { round } = offered;
	offered.offered_at = new Date().toISOString();
	const started = new Set(branchesOf(atom).map((branch) => branch.direction_type));
	offered.directions = (offers[atom.atom_type] ?? [expand, task, talk])
		.filter((offer) => !started.has(offer.type))
		.map((offer) => ({
			...offer,
			id: `${atom.id}-${round}-${offer.type}`,
			rationale: context ? `${offer.rationale} You added: “${context}”` : offer.rationale
		}));
	return c.json<DirectionsAnswer>({ directions: offered.directions, refinement_round: round });
});

const allowBody = v.object({ direction_ids: v.pipe(v.array(v.string()), v.nonEmpty()) });

directions.post('/api/v1/atoms/:id/directions/allow', signedIn, async (c) => {
	const atom = ownAtom(c);
	const { direction_ids } = await bodyOf(c, allowBody);
	const known = offeredFor(atom).directions;
	const allowed = direction_ids.map(
		(id) =>
			known.find((direction) => direction.id === id) ??
			refuse(422, 'direction_ids names directions of this atom')
	);

	const branches = allowed.map((direction) => branchRecord(startBranch(atom, direction)));
	return c.json<AllowDirectionsAnswer>({ branches });
});
