/*
 * Keeps the chat about a contract and carries its proposals from staged to approved or rejected. A
 * posted message is first tried as the value of a gap, which goes into the contract at once as a
 * new version, then as a change, which is only staged; otherwise the reply tells what is open. A
 * proposal stores its changes and not the resulting text, so approving applies them to whatever
 * the contract says by then. Proposals made elsewhere through propose wait in the same table and
 * are settled by the same two routes.
 */
import { Hono } from 'hono';
import * as v from 'valibot';
import type {
	ContractChatEntry,
	ContractDiffPreview,
	ContractEditorState,
	ContractEditProposal
} from '../../../src/lib/documents/contract-editor.ts';
import { signedIn, type Signed } from '../../accounts/sessions.ts';
import { bodyOf, filled, refuse } from '../../request.ts';
import { Table } from '../../store.ts';
import { changeIn, withChanges, type Change } from './changes.ts';
import { contractFor, type ContractRow } from './contract.ts';
import { diffOf } from './diff.ts';
import { fillGaps, gapsIn, valueIn } from './gaps.ts';
import { currentVersion, writeVersion } from './versions.ts';

/**
 * Only proposals leave the state "plain". A staged one becomes approved or rejected, and neither
 * of these can turn into the other. The diff_text shows the comparison made when the change was
 * proposed and isn't renewed on approval.
 */
type MessageRow = {
	id: number;
	contract_id: number;
	role: ContractChatEntry['role'];
	content: string;
	created_at: string;
	changes: Change[];
	diff_text: string | null;
	state: 'plain' | 'staged' | 'approved' | 'rejected';
};

const table = new Table<MessageRow>('contract_messages');

/**
 * The proposal is spread last, so its changes, diff and state replace the plain defaults.
 */
export const say = (
	contract: ContractRow,
	role: MessageRow['role'],
	content: string,
	proposal: Partial<MessageRow> = {}
): MessageRow =>
	table.add({
		contract_id: contract.id,
		role,
		content,
		created_at: new Date().toISOString(),
		changes: [],
		diff_text: null,
		state: 'plain',
		...proposal
	});

const messagesOf = (contract: ContractRow) =>
	table.list(({ contract_id }) => contract_id === contract.id);

/**
 * Staged proposals go with the rest of the chat, so they can't be approved afterwards: proposalIn
 * no longer finds them.
 */
export function dropChat(contract: ContractRow) {
	for (const { id } of messagesOf(contract)) table.remove(id);
}

/**
 * The number of the current version also serves as the total, which holds as long as versions are
 * counted from 1 without gaps.
 */
export function editorState(contract: ContractRow): ContractEditorState {
	const version = currentVersion(contract);
	return {
		contract_id: contract.id,
		title: contract.title,
		current_markdown: contract.content_markdown,
		current_version: version,
		total_versions: version,
		chat_history: messagesOf(contract).map((message) => ({
			id: message.id,
			role: message.role,
			content: message.content,
			timestamp: message.created_at,
			created_at: message.created_at,
			suggested_changes_diff: message.diff_text,
			staged_for_commit: message.state === 'staged'
		}))
	};
}

type Proposal = { message: MessageRow; diff_preview: ContractDiffPreview };

/** A change that waits for somebody's word; none when it would change nothing. */
export function propose(
	contract: ContractRow,
	changes: Change[],
	summary: string
): Proposal | undefined {
	const after = withChanges(contract.content_markdown, changes);
	// Nothing is stored in this case, and each caller has its own way to say so: answer falls back
	// to a plain reply, and the route that fills gaps refuses with 409.
	if (after === contract.content_markdown) return;
	const diff = diffOf(contract.content_markdown, after);
	const { diff_text } = diff;
	const message = say(contract, 'assistant', summary, { changes, diff_text, state: 'staged' });
	return { message, diff_preview: { ...diff, summary } };
}

/**
 * Three names become "price, client name, and start date", and a single one stays as it is.
 */
const listed = (names: string[]) =>
	new Intl.ListFormat('en', { type: 'conjunction' }).format(names);

/** Nobody thinks here, so a question gets what is known: what is still open. */
function openPoints({ content_markdown }: ContractRow): string {
	const names = gapsIn(content_markdown).map(({ key }) => key.replaceAll('_', ' '));
	const open = names.length
		? `Still open: ${listed(names)}. Tell me a value like “${names[0]} is …”.`
		: 'Nothing is left open in this contract.';
	return `${open} I can also replace, add or delete something: “replace 30 days with 14 days”.`;
}

/**
 * Keyed by every kind of change, so a new kind doesn't pass the type check until it has a sentence
 * here.
 */
const summaryOf: Record<Change['kind'], string> = {
	replace: 'I would replace this in the contract.',
	delete: 'I would take this out of the contract.',
	add: 'I would add this to the contract.',
	fill: 'I would put your values into the contract.'
};

function answer(contract: ContractRow, asked: string): ContractEditProposal {
	// Asked before changeIn, so a message that gives the value of an open gap is never read as a
	// change. It needs no approval: the version is written right here and staged_for_commit is
	// false.
	const given = valueIn(contract.content_markdown, asked);
	if (given) {
		const { key, value } = given;
		const text = fillGaps(contract.content_markdown, { [key]: value });
		const name = key.replaceAll('_', ' ');
		const version = writeVersion(contract, text, `Filled in: ${name}`);
		const reply = say(contract, 'assistant', `The ${name} is now in the contract: ${value}`);
		return {
			message_id: reply.id,
			ai_response: reply.content,
			staged_for_commit: false,
			updated_markdown: text,
			version
		};
	}
	const change = changeIn(asked);
	const proposal = change && propose(contract, [change], summaryOf[change.kind]);
	if (proposal)
		return {
			message_id: proposal.message.id,
			ai_response: proposal.message.content,
			diff_preview: proposal.diff_preview,
			staged_for_commit: true
		};
	// Only "replace" and "delete" carry words to find. For an addition, or when no change was
	// understood, this is falsy and openPoints answers instead.
	const missing = change && 'find' in change && `I found no “${change.find}” in the contract.`;
	const reply = say(contract, 'assistant', missing || openPoints(contract));
	return { message_id: reply.id, ai_response: reply.content, staged_for_commit: false };
}

export const chat = new Hono<Signed>();
const address = '/api/v1/contracts/:id{\\d+}';

chat.get(`${address}/editor`, signedIn, (c) =>
	c.json(editorState(contractFor(c.get('person'), c.req.param('id'))))
);

chat.post(`${address}/chat`, signedIn, async (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const { message } = await bodyOf(c, v.object({ message: filled('Say something') }));
	// Stored before the answer is worked out, so that the question precedes its reply in the
	// table. The body has been checked by then, so a refused message leaves no trace in the chat.
	say(contract, 'user', message);
	return c.json(answer(contract, message));
});

chat.delete(`${address}/chat`, signedIn, (c) => {
	dropChat(contractFor(c.get('person'), c.req.param('id')));
	return c.body(null, 204);
});

/**
 * A message of another contract is refused just like an unknown one. Without comparing
 * contract_id, somebody who may see one contract could settle proposals of another through its
 * address. Plain messages have nothing to approve and get the same 404.
 */
function proposalIn(contract: ContractRow, id: string): MessageRow {
	const message = table.get(id);
	return message?.contract_id === contract.id && message.state !== 'plain'
		? message
		: refuse(404, 'No such proposal');
}

chat.post(`${address}/chat/:message/approve`, signedIn, async (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const message = proposalIn(contract, c.req.param('message'));
	const { commit_message } = await bodyOf(
		c,
		v.object({ commit_message: v.optional(v.string(), 'AI-assisted edit') })
	);
	// Of the three states only "rejected" stops here. An approved proposal skips the next block
	// and gets the present text and version, so asking twice writes one version.
	if (message.state === 'rejected') refuse(409, 'These changes were rejected already');
	// Whoever never heard that it was approved asks again
	if (message.state === 'staged') {
		// Worked out anew from the present text: if "By car." was typed after "30 days" was to
		// become "14 days", the result has both.
		const text = withChanges(contract.content_markdown, message.changes);
		if (text === contract.content_markdown)
			refuse(409, 'The contract has changed since, and this no longer fits it. Ask for it again.');
		// The state changes only after the version is written, so a failure in writing leaves the
		// proposal staged. The answer below reads the text from this same row, so it relies on
		// writeVersion updating it.
		writeVersion(contract, text, commit_message);
		message.state = 'approved';
	}
	return c.json({
		updated_markdown: contract.content_markdown,
		version: currentVersion(contract)
	});
});

// Rejecting twice gives the same answer as rejecting once. The text isn't touched, since a staged
// change was never in it.
chat.post(`${address}/chat/:message/reject`, signedIn, (c) => {
	const contract = contractFor(c.get('person'), c.req.param('id'));
	const message = proposalIn(contract, c.req.param('message'));
	if (message.state === 'approved') refuse(409, 'These changes are in the contract already');
	message.state = 'rejected';
	return c.json({ updated_markdown: contract.content_markdown });
});
