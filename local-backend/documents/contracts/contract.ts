/*
 * Stores contracts and decides who may reach them. The id from an address becomes a row through
 * contractFor, which refuses unknown contracts with 404 and those of others with 403, while
 * ownContract also demands the owner. On the way out, contractRecord takes the owner's id off the
 * row.
 */
import type { Contract } from '../../../src/lib/documents/contract.ts';
import { maySee, meetingTable } from '../../meetings/meetings.ts';
import { refuse } from '../../request.ts';
import { Table, type Person } from '../../world.ts';

/**
 * Every field has to be there except the parties, which stay optional.
 */
export type ContractRow = Required<Omit<Contract, 'parties'>> &
	Pick<Contract, 'parties'> & { user_id: number };

const blank = {
	contract_type: 'generic',
	status: 'draft',
	is_archived: false,
	meeting_id: null,
	key_terms: {},
	notes: ''
} satisfies Partial<ContractRow>;

export const contractTable = new Table<ContractRow>('contracts', blank);

/**
 * The details come last, so a caller may override any default, even the time of creation.
 */
export const addContract = (
	owner: Person,
	details: Pick<ContractRow, 'title' | 'content_markdown'> & Partial<ContractRow>
): ContractRow =>
	contractTable.add({
		...blank,
		user_id: owner.id,
		created_at: new Date().toISOString(),
		...details
	});

/** Whoever may see a meeting may see what was drafted from it. */
export function seesContract(person: Person, { user_id, meeting_id }: ContractRow): boolean {
	// A contract without a meeting looks up id 0, which relies on no meeting having that id. It
	// then finds none, and only the owner sees the contract.
	const meeting = meetingTable.get(meeting_id ?? 0);
	return user_id === person.id || (meeting !== undefined && maySee(person, meeting));
}

export function contractFor(person: Person, id: string): ContractRow {
	const contract = contractTable.get(id) ?? refuse(404, 'No such contract');
	return seesContract(person, contract) ? contract : refuse(403, 'This contract is not yours');
}

export function ownContract(person: Person, id: string): ContractRow {
	const contract = contractFor(person, id);
	if (contract.user_id !== person.id) refuse(403, 'Only the owner of the contract can do this');
	return contract;
}

/** The latest first. */
export const contractsOfMeeting = ({ id }: { id: number }) =>
	contractTable.list((contract) => contract.meeting_id === id && !contract.is_archived).reverse();

export const contractRecord = ({ user_id: _owner, ...contract }: ContractRow): Contract => contract;
