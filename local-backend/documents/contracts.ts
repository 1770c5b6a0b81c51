import { Hono } from 'hono';
import { signedIn, type Signed } from '../accounts/sessions.ts';
import { maySee, meetingFor, meetingTable } from '../meetings/meetings.ts';
import { limitOf } from '../request.ts';
import { Table, type Person } from '../world.ts';

export type ContractRow = {
	id: number;
	user_id: number;
	title: string;
	contract_type: string;
	status: string;
	is_archived: boolean;
	meeting_id: number | null;
	content_markdown: string;
	created_at: string;
};

const table = new Table<ContractRow>('contracts');

export const addContract = (
	owner: Person,
	details: Pick<ContractRow, 'title' | 'content_markdown'> & Partial<ContractRow>
) =>
	table.add({
		user_id: owner.id,
		contract_type: 'generic',
		status: 'draft',
		is_archived: false,
		meeting_id: null,
		created_at: new Date().toISOString(),
		...details
	});

/** Whoever may see a meeting may see what was drafted from it. */
export function seesContract(person: Person, { user_id, meeting_id }: ContractRow): boolean {
	const meeting = meetingTable.get(meeting_id ?? 0);
	return user_id === person.id || (meeting !== undefined && maySee(person, meeting));
}

const record = ({ user_id: _owner, ...contract }: ContractRow) => contract;

/** The latest first. */
export const contractsOfMeeting = ({ id }: { id: number }) =>
	table.list((contract) => contract.meeting_id === id && !contract.is_archived).reverse();

export const contracts = new Hono<Signed>();

contracts.get('/api/v1/contracts', signedIn, (c) => {
	const { meeting_id, contract_type, status, is_archived, search = '' } = c.req.query();
	const found = table
		.list(
			(contract) =>
				(!meeting_id || contract.meeting_id === Number(meeting_id)) &&
				(!contract_type || contract.contract_type === contract_type) &&
				(!status || contract.status === status) &&
				(!is_archived || contract.is_archived === (is_archived === 'true')) &&
				contract.title.toLowerCase().includes(search.trim().toLowerCase())
		)
		.filter((contract) => seesContract(c.get('person'), contract))
		.reverse();
	const size = Number(c.req.query('page_size')) || limitOf(c, found.length);
	const from = (Math.max(1, Number(c.req.query('page')) || 1) - 1) * size;
	return c.json({ contracts: found.slice(from, from + size).map(record), total: found.length });
});

contracts.get('/api/v1/meetings/:id/contract/latest', signedIn, (c) => {
	const [latest] = contractsOfMeeting(meetingFor(c.get('person'), c.req.param('id')));
	return latest ? c.json(record(latest)) : c.body(null, 204);
});
