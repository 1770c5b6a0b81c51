/*
 * Reads a year's fund, previews a transaction file and commits chosen candidates under the import
 * id which that preview brought. Each call passes reasonOr with its own fallback, which decides
 * the wording when the backend refuses.
 */
import { apiClient, thinking, type RequestOptions } from '#lib/api/json.ts';
import { path, query } from '#lib/api/path.ts';
import { isMissing } from '#lib/api/refusal.ts';
import type {
	FundImportCommit,
	FundImportPreview,
	OpportunityFundOverview
} from '#lib/assistant/fund.ts';

const LONGEST_REASON = 180;

/** The backend's own words when they are short enough to be meant for users. */
const reasonOr = (otherwise: string): RequestOptions => ({
	failure: ({ status }, { body }) => {
		// What a failing server sends is not quoted, however short it is.
		if (status >= 500) return otherwise;
		const { detail, message } = (body ?? {}) as { detail?: unknown; message?: unknown };
		const reason = typeof detail === 'string' ? detail : message;
		const isMeant = typeof reason === 'string' && reason.length <= LONGEST_REASON;
		// An empty detail is a string and so hides the message, but being falsy it ends in the
		// fallback.
		return (isMeant && reason) || otherwise;
	}
});

/** Null when there is none for that year. */
export async function fetchCurrentFund(
	year = new Date().getFullYear()
): Promise<OpportunityFundOverview | null> {
	const address = `/api/v1/opportunity-funds/current${query({ year })}`;
	try {
		// Without the await a rejection would pass by the catch below.
		return await apiClient.get(address, reasonOr('Could not load the opportunity fund.'));
	} catch (error) {
		// Only a missing fund becomes null; other failures go on, so that callers can tell “none”
		// from “not known”.
		if (isMissing(error)) return null;
		throw error;
	}
}

export function previewImport(fundId: number | string, file: File): Promise<FundImportPreview> {
	const form = new FormData();
	form.set('file', file);
	return apiClient.postForm(path`/api/v1/opportunity-funds/${fundId}/imports/preview`, form, {
		...reasonOr('Could not read that transaction file.'),
		...thinking
	});
}

export const commitImport = (
	fundId: number | string,
	importId: number | string,
	chosen: FundImportCommit
) =>
	apiClient.post(
		path`/api/v1/opportunity-funds/${fundId}/imports/${importId}/commit`,
		chosen,
		reasonOr('Could not import the selected transactions.')
	);
