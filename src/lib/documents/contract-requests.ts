import { apiClient } from '../api/json.ts';
import { query } from '../api/path.ts';
import type { Contract } from './contract.ts';

type Options = {
	/** From 1 */
	page?: number;
	page_size?: number;
	contract_type?: string;
	status?: string;
	is_archived?: boolean;
	search?: string;
	meeting_id?: number;
};

/** One page of the contracts that match, and how many do on all pages. */
export const listContracts = ({ is_archived, ...options }: Options = {}) =>
	apiClient.get<{ contracts: Contract[]; total: number }>(
		`/api/v1/contracts/${query({
			page: options.page || null,
			page_size: options.page_size || null,
			contract_type: options.contract_type || null,
			status: options.status || null,
			is_archived,
			search: options.search || null,
			meeting_id: options.meeting_id || null
		})}`
	);
