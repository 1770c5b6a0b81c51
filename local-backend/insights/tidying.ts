/*
 * Links thoughts to the contacts they name, puts duplicate thoughts away, and can take back each
 * of these steps. tidy does the work and logs every change with what is needed to reverse it; undo
 * reads that from the log. The log is also the memory of what has been done: a logged change isn't
 * repeated, even after an undo. The dashboard figures are worked out from the log, the runs and
 * the thoughts as they are now.
 */
import type {
	CleanupDashboard,
	CleanupLogEntry,
	CleanupRunResult
} from '../../src/routes/(insights)/insights/cleanup/cleanup.ts';
import { logAction } from '../action-log.ts';
import { atomsOf, atomTable, type AtomRow } from '../capture/atoms.ts';
import { contactsOf, linkContact, unlinkContact } from '../organisation/contacts.ts';
import { Table, type Person } from '../world.ts';

/** What was done, so that exactly that can be taken back */
type Change =
	| { kind: 'link'; contact_id: number; atom_id: number; link_id: number }
	| { kind: 'merge'; atom_id: number; status: AtomRow['status'] };

type LogRow = CleanupLogEntry & { user_id: number; domain: string; change: Change };
const logTable = new Table<LogRow>('cleanup_log');

/**
 * A run is noted even if it found nothing, because the dashboard counts the thoughts that came
 * after the last one.
 */
const runTable = new Table<{ id: number; user_id: number; at: string }>('cleanup_runs');

export const logsOf = (person: Person) => logTable.list((row) => row.user_id === person.id);

/** Whether cleanup has put a thought away because another one says the same. */
export const isMerged = (person: Person, atom: AtomRow) =>
	logsOf(person).some(
		({ change, undone }) => !undone && change.kind === 'merge' && change.atom_id === atom.id
	);

/**
 * Keeps the owner and the details for undoing out of what is sent to the app.
 */
export const logRecord = ({
	user_id: _owner,
	domain: _domain,
	change: _change,
	...entry
}: LogRow): CleanupLogEntry => entry;

/**
 * Searches only the person's own entries. An id that isn't a number becomes NaN, which equals no
 * id.
 */
export const ownLog = (person: Person, id: string) =>
	logsOf(person).find((entry) => entry.id === Number(id));

const isLive = ({ status }: AtomRow) => status !== 'archived';

type Mention = { contact: { id: number; name: string }; name: string; confidence: number };

/** Who is named in a text: surely by the whole name, perhaps by the first one. */
function mentionsIn(text: string, contacts: { id: number; name: string }[]): Mention[] {
	// Punctuation becomes single spaces, with one at each end, so that only whole words match:
	// “Ask Maja, please” says “Maja”, but “Majas shop” doesn't. Upper and lower case still matter.
	const words = ` ${text.replace(/[^\p{L}\p{N}]+/gu, ' ')} `;
	const says = (name: string) => words.includes(` ${name} `);
	return contacts.flatMap((contact) => {
		const { name } = contact;
		const [first = '', ...others] = name.split(' ');
		// The whole name is tried first, and each contact gives at most one mention. A name of a
		// single word can't be sure in this way and is treated as a first name below.
		if (others.length && says(name)) return { contact, name, confidence: 0.95 };
		if (!first || !says(first)) return [];
		// Short ones are words in some languages
		return { contact, name: first, confidence: first.length < 3 ? 0.45 : 0.74 };
	});
}

/**
 * Thoughts with the same result count as the same: “Call Jonas!” and “call Jonas” both become
 * “call jonas”.
 */
const wordsOf = ({ title, content }: AtomRow) =>
	`${title} ${content}`
		.toLowerCase()
		.replace(/[^\p{L}\p{N}]+/gu, ' ')
		.trim();

/** Thoughts that say the same, the one that stays first. */
function duplicatesIn(atoms: AtomRow[]): AtomRow[][] {
	const isUntouched = ({ status }: AtomRow) => status === 'captured' || status === 'clarified';
	return [...Map.groupBy(atoms.filter(isLive), wordsOf).values()]
		.map((same) => {
			// A thought that somebody has gone on with stays before an untouched one; otherwise
			// the first in the list does. Only untouched ones are put away, so of two that are
			// both in use neither is, and the group falls out below.
			const kept = same.find((atom) => !isUntouched(atom)) ?? same[0]!;
			return [kept, ...same.filter((atom) => atom !== kept && isUntouched(atom))];
		})
		.filter((same) => same.length > 1);
}

type Found = Pick<LogRow, 'justification' | 'confidence'> & { change: Change };

/**
 * A merge is known by its thought alone, a link by its thought and contact. Whether the change was
 * undone makes no difference here, which is what keeps it from coming back.
 */
const wasDone = (earlier: Change[], kind: Change['kind'], atom: AtomRow, contact_id?: number) =>
	earlier.some(
		(change) =>
			change.kind === kind &&
			change.atom_id === atom.id &&
			(change.kind === 'merge' || change.contact_id === contact_id)
	);

/**
 * Creates the links while it collects what to log, so it must run just once for each run.
 */
const linkMentions = (person: Person, atoms: AtomRow[], earlier: Change[]): Found[] =>
	atoms.flatMap((atom) =>
		mentionsIn(`${atom.title} ${atom.content}`, contactsOf(person))
			.filter(({ contact }) => !wasDone(earlier, 'link', atom, contact.id))
			.map(({ contact, name, confidence }) => {
				// The id of the new link is kept so that an undo removes this one and no other.
				const { id: link_id } = linkContact(contact, {
					target_type: 'atom',
					target_id: atom.id,
					relationship_type: 'mentioned',
					confidence
				});
				return {
					justification: `“${atom.title}” says “${name}”, so it was linked to ${contact.name}.`,
					confidence,
					change: { kind: 'link', contact_id: contact.id, atom_id: atom.id, link_id }
				};
			})
	);

const mergeDuplicates = (groups: AtomRow[][], earlier: Change[]): Found[] =>
	groups.flatMap(([kept, ...others]) =>
		others
			.filter((atom) => !wasDone(earlier, 'merge', atom))
			.map((atom) => {
				// The status is read before it is overwritten, because an undo puts it back.
				const { status, title, content } = atom;
				atom.status = 'archived';
				// Equal to the letter is surer than equal but for case and punctuation.
				const isLiteral = title === kept!.title && content === kept!.content;
				// The lower id counts as the earlier thought: if 12 is kept and 15 is put away,
				// the first one stays.
				const place = kept!.id < atom.id ? 'first' : 'last';
				return {
					justification: `“${title}” was captured twice. The one that came ${place} stays.`,
					confidence: isLiteral ? 0.98 : 0.81,
					change: { kind: 'merge', atom_id: atom.id, status }
				};
			})
	);

/**
 * The keys are the kinds of change, so tidy finds the right labels by the change itself.
 */
const agents = {
	link: { agent_name: 'Contact linker', domain: 'contacts', action_type: 'link_contact' },
	merge: { agent_name: 'Duplicate finder', domain: 'atoms', action_type: 'merge_duplicate' }
};

/** Does what no earlier run has done; what was taken back isn't done again. */
export function tidy(person: Person, created_at = new Date().toISOString()): CleanupRunResult {
	// A past date acts as a cutoff. These ISO times can be compared as text because they share one
	// format.
	const atoms = atomsOf(person).filter((atom) => atom.created_at <= created_at);
	// Read before this run adds entries of its own, and with the undone ones included.
	const earlier = logsOf(person).map(({ change }) => change);
	const links = linkMentions(person, atoms, earlier);
	// Grouping has to come before merging, which archives thoughts and would make the groups
	// vanish. The groups are counted even if their merge was taken back and isn't repeated.
	const groups = duplicatesIn(atoms);
	const merges = mergeDuplicates(groups, earlier);
	for (const found of [...links, ...merges])
		logTable.add({
			...agents[found.change.kind],
			...found,
			created_at,
			undone: false,
			user_id: person.id
		});

	logAction(person, {
		domain: 'cleanup',
		action: 'run_cleanup',
		entity_type: 'cleanup_run',
		entity_id: runTable.add({ user_id: person.id, at: created_at }).id,
		notes: `${links.length} linked, ${merges.length} merged`,
		created_at
	});
	// Counts people, not links: two thoughts that name the same contact are two links but one
	// entity.
	const linked = links.flatMap(({ change }) => (change.kind === 'link' ? change.contact_id : []));
	return {
		entities_extracted: new Set(linked).size,
		links_created: links.length,
		duplicates_found: groups.length,
		duplicates_merged: merges.length,
		entities_tagged: 0
	};
}

/**
 * Doing it twice is harmless, since an undone entry is left as it is. The entry stays in the log
 * with its mark, so isMerged no longer counts it while tidy still knows of it.
 */
export function undo(person: Person, entry: LogRow) {
	if (entry.undone) return;
	const { change } = entry;
	if (change.kind === 'link') unlinkContact(change.link_id);
	else {
		const atom = atomTable.get(change.atom_id);
		// Somebody may have gone on with it by other ways
		if (atom?.status === 'archived') atom.status = change.status;
	}
	entry.undone = true;
	entry.undone_at = new Date().toISOString();
	logAction(person, {
		domain: 'cleanup',
		action: `undo_${entry.action_type}`,
		entity_type: 'cleanup_log',
		entity_id: entry.id
	});
}

/**
 * Undone links still count as mentions: three links with one taken back give two links and three
 * mentions. Duplicate groups are searched for afresh, so a pair that was restored shows up again.
 */
export function dashboardOf(person: Person): CleanupDashboard {
	const logs = logsOf(person);
	const links = logs.flatMap(({ change, undone }) =>
		change.kind === 'link' ? { contact: change.contact_id, undone } : []
	);
	const standing = links.filter(({ undone }) => !undone);
	const atoms = atomsOf(person);
	const lastRun = runTable.list((run) => run.user_id === person.id).at(-1)?.at ?? '';
	return {
		total_entities: new Set(standing.map(({ contact }) => contact)).size,
		total_links: standing.length,
		total_mentions: links.length,
		total_cleanup_logs: logs.length,
		unprocessed_atoms: atoms.filter((atom) => isLive(atom) && atom.created_at > lastRun).length,
		duplicate_groups: duplicatesIn(atoms).length
	};
}
