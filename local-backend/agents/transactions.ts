import { Hono } from 'hono';
import type { AgentDecisionResult, AgentTransaction } from '../../src/lib/agents/transactions.ts';
import { logAction } from '../action-log.ts';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { limitOf, ownRow, Refusal } from '../request.ts';
import { Table, type Person } from '../world.ts';
import { connectionOf, noteAction } from './connections.ts';

export type TransactionRow = Required<Omit<AgentTransaction, 'action_payload'>> & {
	user_id: number;
	connection_id: number;
	action_payload: Record<string, unknown> | null;
	/** What came of the decision */
	outcome: AgentDecisionResult | null;
};

export const transactions = new Table<TransactionRow>('agent_transactions');

export const isWaiting = ({ status }: TransactionRow) => status === 'pending_approval';

type CarryOut = (person: Person, payload: Record<string, unknown>) => void;
const actions = new Map<string, CarryOut>();

/** Each subject says what becomes of an approved action; a refusal is why it couldn't be done. */
export function onApproval(actionType: string, carryOut: CarryOut) {
	actions.set(actionType, carryOut);
}

export const waitingActions = (
	person: Person,
	{ agent_name, connection_id }: Pick<TransactionRow, 'agent_name' | 'connection_id'>,
	asked: Pick<TransactionRow, 'action_type' | 'action_summary' | 'action_payload'>[]
) =>
	asked.map((details) =>
		transactions.add({
			user_id: person.id,
			connection_id,
			agent_name,
			requested_at: new Date().toISOString(),
			status: 'pending_approval',
			outcome: null,
			...details
		})
	);

export const transactionRecord = ({
	user_id: _owner,
	outcome: _outcome,
	...transaction
}: TransactionRow) => transaction;

function approve(person: Person, row: TransactionRow): AgentDecisionResult {
	try {
		const carryOut = actions.get(row.action_type);
		if (!carryOut) throw new Refusal(422, 'Nobody here can carry this out');
		carryOut(person, row.action_payload ?? {});
		noteAction(row);
		logAction(person, {
			domain: 'automation',
			action: row.action_type,
			entity_type: 'agent_action',
			entity_id: row.id,
			notes: row.action_summary,
			proposal: row.action_payload
		});
		return { status: 'executed', error_message: null };
	} catch (error) {
		if (!(error instanceof Refusal)) throw error;
		return { status: 'failed', error_message: String(error.detail) };
	}
}

export const decisions = new Hono<Signed>();

decisions.get('/api/v1/connections/transactions/pending', signedIn, (c) => {
	const { id } = c.get('person');
	const waiting = transactions.list((row) => row.user_id === id && isWaiting(row));
	return c.json({ transactions: waiting.slice(0, limitOf(c, 200)).map(transactionRecord) });
});

decisions.get('/api/v1/connections/:id/transactions', signedIn, (c) => {
	const { id } = connectionOf(c.get('person'), c.req.param('id'));
	const asked = transactions.list((row) => row.connection_id === id).reverse();
	return c.json(asked.slice(0, limitOf(c, 50)).map(transactionRecord));
});

decisions.post('/api/v1/connections/transactions/:id/:decision{approve|reject}', signedIn, (c) => {
	const person = c.get('person');
	const row = ownRow(transactions, c.req.param('id'), person, 'action');
	// Whoever decides again learns what was decided
	row.outcome ??=
		c.req.param('decision') === 'approve'
			? approve(person, row)
			: { status: 'rejected', error_message: null };
	row.status = row.outcome.status;
	return c.json(row.outcome);
});
