import { Hono, type Context } from 'hono';
import * as v from 'valibot';
import type { BranchMessage, BranchMessageAnswer } from '../../src/lib/assistant/branch-talk.ts';
import type { AtomBranch, AtomDirection } from '../../src/lib/capture/atoms/atom.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { bodyOf, filled, refuse } from '../request.ts';
import { later } from '../store.ts';
import { Table } from '../world.ts';
import { atomTable, ownAtom, type AtomRow } from './atoms.ts';
import { makeNote, makeTask } from './commits.ts';

export type BranchRow = Omit<AtomBranch, 'id'> & {
	id: number;
	atom_id: number;
	completed_at: string | null;
};

const branchTable = new Table<BranchRow>('branches', { completed_at: null });

type MessageRow = Required<BranchMessage> & { id: number; branch_id: number };

const messageTable = new Table<MessageRow>('branch_messages');

export const branchRecord = ({
	atom_id: _atom,
	completed_at: _completed,
	...branch
}: BranchRow): AtomBranch => ({ ...branch, id: String(branch.id) });

export const branchesOf = (atom: AtomRow) =>
	branchTable.list((branch) => branch.atom_id === atom.id);

const messagesOf = (branch: BranchRow) =>
	messageTable.list(({ branch_id }) => branch_id === branch.id);

const say = (branch: BranchRow, role: BranchMessage['role'], content: string) =>
	messageTable.add({
		branch_id: branch.id,
		role,
		content,
		created_at: new Date().toISOString()
	});

/** The work in one direction, which begins in a moment; there is one branch for each. */
export function startBranch(atom: AtomRow, { type, label }: AtomDirection): BranchRow {
	const earlier = branchesOf(atom).find((branch) => branch.direction_type === type);
	if (earlier) return earlier;
	const branch = branchTable.add({
		atom_id: atom.id,
		direction_type: type,
		direction_label: label,
		status: 'pending',
		summary: null,
		artifacts: [],
		tasks_created: [],
		entities_created: [],
		entities_linked: [],
		documents_created: [],
		created_at: new Date().toISOString(),
		completed_at: null
	});
	void begin(WORK_MS / 4, branch.id);
	return branch;
}

const WORK_MS = 3000;

/** Works on a branch for a moment, unless somebody cancels it. */
const begin = later('begin a branch', (id) => {
	const branch = branchTable.get(id);
	const atom = branch && atomTable.get(branch.atom_id);
	if (!atom || branch.status !== 'pending') return;
	if (branch.direction_type === 'talk_to_guide') {
		branch.status = 'awaiting_input';
		branch.summary = `What would make “${atom.title}” a success for you?`;
		say(branch, 'assistant', branch.summary);
		return;
	}
	branch.status = 'in_progress';
	void finish(WORK_MS, id);
});

const finish = later('finish a branch', (id) => {
	const branch = branchTable.get(id);
	const atom = branch && atomTable.get(branch.atom_id);
	if (!atom || branch.status !== 'in_progress') return;
	branch.status = 'completed';
	branch.completed_at = new Date().toISOString();
	const { title, content } = atom;
	if (branch.direction_type === 'task') {
		const task = makeTask(atom);
		branch.tasks_created = [{ id: task.id, title }];
		branch.summary = `“${title}” is on your task list.`;
		say(branch, 'assistant', branch.summary);
		return;
	}
	const answers = messagesOf(branch).filter(({ role }) => role === 'user');
	const notes = answers.length ? answers.map((answer) => answer.content).join('\n') : content;
	if (branch.direction_type === 'draft') {
		const { id: documentId } = makeNote(atom, notes || title);
		branch.documents_created = [{ id: documentId, title }];
		branch.summary = `The first draft of “${title}” is among your documents.`;
		say(branch, 'assistant', branch.summary);
		return;
	}
	branch.summary = `Notes on “${title}” are ready.`;
	branch.artifacts = [{ title: branch.direction_label, summary: notes || title }];
	say(
		branch,
		'assistant',
		`**${branch.direction_label}**\n\n> ${(notes || title).replaceAll('\n', '\n> ')}\n\n1. Write down what is there when it is done.\n2. Ask one person who did this before.`
	);
});

export const branches = new Hono<Signed>();

branches.get('/api/v1/atoms/:id/branches', signedIn, (c) =>
	c.json(branchesOf(ownAtom(c)).map(branchRecord))
);

function ownBranch(c: Context<Signed>): BranchRow {
	const branch = branchTable.get(c.req.param('id')!);
	const atom = branch && atomTable.get(branch.atom_id);
	return atom?.user_id === c.get('person').id ? branch! : refuse(404, 'No such branch');
}

branches.get('/api/v1/branches/:id/messages', signedIn, (c) =>
	c.json(
		messagesOf(ownBranch(c)).map(({ role, content, created_at }): BranchMessage => ({
			role,
			content,
			created_at
		}))
	)
);

branches.post('/api/v1/branches/:id/message', signedIn, async (c) => {
	const { content } = await bodyOf(c, v.object({ content: filled('Write a message') }));
	const branch = ownBranch(c);
	const isAwaited = branch.status === 'awaiting_input';
	say(branch, 'user', content);
	if (isAwaited) {
		branch.status = 'in_progress';
		void finish(WORK_MS, branch.id);
	}
	const reply = isAwaited
		? 'Thank you, that helps. I put it together now.'
		: 'I keep that with this branch.';
	say(branch, 'assistant', reply);
	return c.json({ message: { role: 'assistant', content: reply } } satisfies BranchMessageAnswer);
});

branches.post('/api/v1/branches/:id/cancel', signedIn, (c) => {
	const branch = ownBranch(c);
	if (['pending', 'in_progress', 'awaiting_input'].includes(branch.status))
		branch.status = 'cancelled';
	return c.json(branchRecord(branch));
});
